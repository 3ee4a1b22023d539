import { classNames } from '../kit/tones.ts';

const INITIAL = 'M0 3.4h2.09v14.59h-2.09zM9.19 3.4h2.09v14.59h-2.09zM2.09 9.46h7.1v2.09h-7.1z';
const WORD =
  'M13.23 12.79a5.2 5.2 0 1 1 10.41 0a5.2 5.2 0 1 1 -10.41 0M15.32 12.79a3.11 3.11 0 1 0 6.22 0a3.11 3.11 0 1 0 -6.22 0zM21.64 7.59h2.09v10.41h-2.09zM25.67 3.01h2.09v14.98h-2.09zM28.74 7.59L31.02 7.59L33.79 14.98L36.57 7.59L38.85 7.59L34.88 17.99L32.71 17.99zM48.13 16.77A5.2 5.2 0 1 1 49.99 12.79L47.9 12.79A3.11 3.11 0 1 0 46.78 15.17zM40.84 11.89h7.9v1.8h-7.9zM47.27 12.74h2.67v0.95h-2.67zM51.69 7.59h2.09v10.41h-2.09zM51.69 12.35A4.77 4.77 0 0 1 58.54 8.07L57.63 9.95A2.67 2.67 0 0 0 53.78 12.35zM67.54 16.59A5.2 5.2 0 1 1 67.54 8.98L66.11 10.51A3.11 3.11 0 1 0 66.11 15.06zM68.66 7.59h2.09v10.41h-2.09zM68.66 12.35A4.77 4.77 0 0 1 75.51 8.07L74.6 9.95A2.67 2.67 0 0 0 70.75 12.35zM84.36 16.77A5.2 5.2 0 1 1 86.21 12.79L84.12 12.79A3.11 3.11 0 1 0 83.01 15.17zM77.06 11.89h7.9v1.8h-7.9zM83.5 12.74h2.67v0.95h-2.67zM90.6 13.83A3.12 3.12 0 0 1 90.6 7.59L90.6 9.68A1.03 1.03 0 0 0 90.6 11.74zM91.75 11.74A3.12 3.12 0 0 1 91.75 17.99L91.75 15.9A1.03 1.03 0 0 0 91.75 13.83zM90.51 11.74h1.34v2.09h-1.34zM90.51 7.59h2.55v2.09h-2.55zM88.21 15.9h3.63v2.09h-3.63zM97.35 4.57h2.09v10.02h-2.09zM100.75 17.99A3.4 3.4 0 0 1 97.35 14.59L99.44 14.59A1.31 1.31 0 0 0 100.75 15.9zM100.75 15.9h1.31v2.09h-1.31zM95.7 7.59h6.22v1.92h-6.22z';

/** The maker's name. Its size comes from its class alone. */
export const BrandWordmark = ({ className }: { className?: string }) => (
  <svg
    className={classNames('brand-logo', className)}
    viewBox="0 0 102 21"
    fill="none"
    role="img"
    aria-label="Halvercrest"
  >
    <clipPath id="brand_logo_clip">
      <rect width="102" height="21" />
    </clipPath>
    <g clipPath="url(#brand_logo_clip)">
      <path className="brand-logo__initial" d={INITIAL} />
      <path className="brand-logo__word" d={WORD} />
    </g>
  </svg>
);
