import { useTranslation } from 'react-i18next';

interface ProfilesHeadProps {
  title: string;
  /** Without it, the link back to the profiles is disabled. */
  onBack?: () => void;
}

export function ProfilesHead({ title, onBack }: ProfilesHeadProps) {
  const { t } = useTranslation();
  return (
    <header className="profiles-head">
      <button type="button" className="profiles-head__crumb" disabled={!onBack} onClick={onBack}>
        {t('shell.profiles.new.crumb')}
      </button>
      <span className="profiles-head__separator">&gt;&gt;</span>
      <h1>{title}</h1>
    </header>
  );
}
