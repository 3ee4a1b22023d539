import type { ComponentProps } from 'react';
import { UiDisc } from '../kit/page/Marks.tsx';
import { classNames } from '../kit/tones.ts';

/** The same colours as in the speed chart. */
const TRAFFIC_TONES: Record<string, string> = { down: 'cyan', up: 'violet' };

/** An icon on the network page. Its tone can also be the direction of the traffic, `down` or `up`. */
export const NetworkDisc = ({ tone = 'cyan', ...disc }: ComponentProps<typeof UiDisc>) => (
  <UiDisc
    {...disc}
    tone={TRAFFIC_TONES[tone] ?? tone}
    className={classNames('network-disc', `network-disc--${tone}`, tone !== 'soft' && 'network-disc--glow')}
  />
);
