import type { ReactNode } from 'react';
import { ShieldIcon } from '../../kit/icons.ts';
import './findings.css';

/** Says what leaves this computer when the tool is used. */
export const PrivacyLine = ({ children }: { children: ReactNode }) => (
  <p className="links-privacy">
    <ShieldIcon />
    <span>{children}</span>
  </p>
);
