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
  onPage: (page: number) => void;
}

/** The buttons to turn the pages of a list. Hidden if there is only one page. */
export function ListPager({ list: { page, total }, place, newer, older, disabled = false, onPage }: ListPagerProps) {
  if (pageCount(total) === 1) return null;
  return (
    <div className="pc-scan__pager">
      <ContentStart key={page} />
      <TkButton disabled={disabled || page === 0} onClick={() => onPage(page - 1)}>
        {newer}
      </TkButton>
      <span dir="ltr">{place}</span>
      <TkButton disabled={disabled || page + 1 >= pageCount(total)} onClick={() => onPage(page + 1)}>
        {older}
      </TkButton>
    </div>
  );
}
