import { Fragment } from 'react';

/** Short facts on one line. Each reads in its own direction: some come from the backend, in English. */
export const Facts = ({ of }: { of: readonly (string | false | null | undefined)[] }) =>
  of.filter(Boolean).map((fact, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: they never change places
    <Fragment key={index}>
      {index > 0 && ' · '}
      <bdi>{fact}</bdi>
    </Fragment>
  ));
