import { classNames } from '../kit/tones.ts';
import { WORDMARK_INITIAL, WORDMARK_WORD } from './wordmarkShape.ts';

/** The maker's logo. `className` sets its size. */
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
      <path className="brand-logo__initial" d={WORDMARK_INITIAL} />
      <path className="brand-logo__word" d={WORDMARK_WORD} />
    </g>
  </svg>
);
