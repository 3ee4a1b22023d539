import type { ComponentProps } from 'react';
import { UiDisc } from '../kit/page/Marks.tsx';
import { classNames } from '../kit/tones.ts';

/** An icon on the network page. */
export const NetworkDisc = ({ tone = 'cyan', ...disc }: ComponentProps<typeof UiDisc>) => (
  <UiDisc
    {...disc}
    tone={tone}
    className={classNames('network-disc', `network-disc--${tone}`, tone !== 'soft' && 'network-disc--glow')}
  />
);
