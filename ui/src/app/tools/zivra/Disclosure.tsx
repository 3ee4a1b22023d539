import { useTranslation } from 'react-i18next';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { leaveWindow } from './leaveWindow.ts';
import { ZivraAvatar } from './ZivraAvatar.tsx';

const POINTS = ['provider', 'sees', 'neverSees', 'readOnly', 'staysHere'] as const;

/** What the user has to know before the first question. */
export function Disclosure({ onAgree }: { onAgree: () => void }) {
  const { t } = useTranslation();
  return (
    <section className="zivra-disclosure">
      <div className="tk-tool__scroll zivra-disclosure__text">
        <ZivraAvatar />
        <h2>{t('tools.zivra.disclosure.title')}</h2>
        <p>{t('tools.zivra.disclosure.intro')}</p>
        <dl className="card">
          {POINTS.map((point) => (
            <div key={point}>
              <dt>{t(`tools.zivra.disclosure.${point}.heading`)}</dt>
              <dd>{t(`tools.zivra.disclosure.${point}.body`)}</dd>
            </div>
          ))}
        </dl>
        <p>{t('tools.zivra.disclosure.footer')}</p>
      </div>
      <footer className="zivra-disclosure__actions">
        <TkButton onClick={leaveWindow}>{t('tools.zivra.noThanks')}</TkButton>
        <TkButton variant="primary" onClick={onAgree}>
          {t('tools.zivra.understand')}
        </TkButton>
      </footer>
    </section>
  );
}
