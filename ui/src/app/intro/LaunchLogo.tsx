/** The client's logo: an orbit inside a shield. */
export const LaunchLogo = () => (
  <svg
    className="intro-launch__logo"
    aria-hidden="true"
    viewBox="0 0 24 24"
    fill="none"
    strokeWidth="1.6"
    strokeLinecap="round"
    strokeLinejoin="round"
  >
    <path className="intro-launch__shield" d="M12 1.8 20 4.6v6.8c0 5.4-3.1 8.9-8 10.8-4.9-1.9-8-5.4-8-10.8V4.6Z" />
    <path className="intro-launch__orbit" d="M15.97 12.19a4 4 0 1 1-4.46-4.46" />
    <circle className="intro-launch__moon" cx="14.83" cy="8.87" r="1.6" />
  </svg>
);
