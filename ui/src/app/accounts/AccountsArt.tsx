import { useTranslation } from 'react-i18next';
import { AccountsIcon, AddIcon } from '../kit/icons.ts';
import { CompanyBeacon } from './CompanyBeacon.tsx';

/** A placeholder for the highlighted words, whose position depends on the language. */
const SLOT = '\u2063SLOT\u2063';

/** The picture beside the accounts in a wide window. */
export function AccountsArt({ showsForm }: { showsForm: boolean }) {
  const { t } = useTranslation();
  const headline = showsForm
    ? t('accounts.art.addHeadline', { brand: SLOT })
    : t('accounts.art.listHeadline', { accounts: SLOT });
  const [before = '', after] = headline.split(SLOT);
  const Emblem = showsForm ? AddIcon : AccountsIcon;
  return (
    <aside className="accounts-art">
      <div className="accounts-art__beacon" aria-hidden="true">
        <CompanyBeacon />
        <Emblem className="accounts-art__emblem" size={34} />
      </div>
      <p className="accounts-art__headline">
        {before}
        {after !== undefined && (
          <>
            <span className="accounts-art__highlight">
              {t(showsForm ? 'accounts.art.brand' : 'accounts.art.listHighlight')}
            </span>
            {after}
          </>
        )}
      </p>
      <p className="accounts-art__body">{t(showsForm ? 'accounts.art.addBody' : 'accounts.art.listBody')}</p>
    </aside>
  );
}
