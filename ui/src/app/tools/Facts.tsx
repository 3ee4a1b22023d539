import { Fragment } from 'react';

/** Short facts on one line. Each has its own text direction, because some come from the backend in English. */
export const Facts = ({ of }: { of: readonly (string | false | null | undefined)[] }) =>
  of.filter(Boolean).map((fact, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: their order never changes
    <Fragment key={index}>
      {index > 0 && ' · '}
      <bdi>{fact}</bdi>
    </Fragment>
  ));
