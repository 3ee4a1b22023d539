import type { ReactNode } from 'react';
import { ShieldIcon } from '../../kit/icons.ts';
import './findings.css';

/** What a check tells others, and what it does not. */
export const PrivacyLine = ({ children }: { children: ReactNode }) => (
  <p className="links-privacy">
    <ShieldIcon />
    <span>{children}</span>
  </p>
);
