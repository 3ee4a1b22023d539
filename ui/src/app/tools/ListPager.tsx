import { useState } from 'react';
import { useFocusAfterWork } from '../kit/cursor.ts';
import { TkButton } from '../kit/tool/Buttons.tsx';
import { ContentStart } from './ContentStart.tsx';
import { type ListPage, pageCount } from './listPage.ts';

interface ListPagerProps {
  list: ListPage<unknown>;
  /** The position of this page in the list, for example "21–40 / 45". */
  place: string;
  newer: string;
  older: string;
  disabled?: boolean;
  /** Resolves when the page is shown. */
  onPage: (page: number) => unknown;
}

/** The buttons to turn the pages of a list. Hidden if there is only one page. */
export function ListPager({ list: { page, total }, place, newer, older, disabled = false, onPage }: ListPagerProps) {
  const [isTurning, setTurning] = useState(false);
  const isBusy = disabled || isTurning;
  useFocusAfterWork(isBusy);
  const turn = async (to: number) => {
    setTurning(true);
    await onPage(to);
    setTurning(false);
  };
  if (pageCount(total) === 1) return null;
  return (
    <div className="pc-scan__pager">
      <ContentStart key={page} />
      <TkButton disabled={isBusy || page === 0} onClick={() => turn(page - 1)}>
        {newer}
      </TkButton>
      <span dir="ltr">{place}</span>
      <TkButton disabled={isBusy || page + 1 >= pageCount(total)} onClick={() => turn(page + 1)}>
        {older}
      </TkButton>
    </div>
  );
}
