interface ProfilesHeadProps {
  title: string;
  /** Leads back; without it there is no way back for now. */
  onBack?: () => void;
}

export const ProfilesHead = ({ title, onBack }: ProfilesHeadProps) => (
  <header className="profiles-head">
    <h1>
      <button type="button" className="profiles-head__crumb" disabled={!onBack} onClick={onBack}>
        Profiles
      </button>
      <span className="profiles-head__separator">&gt;&gt;</span>
      {title}
    </h1>
  </header>
);
