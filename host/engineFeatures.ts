import { isWaylandSession } from '../platform/waylandSession.ts';

const SCREEN_CAPTURE = 'WebRTCPipeWireCapturer';
const SWITCH = '--enable-features=';

/** The features that the launcher asks for, plus screen capture through the desktop's portal for Wayland. */
export function engineFeatures(env: NodeJS.ProcessEnv, args: string[]): string[] {
  const asked = args.findLast((arg) => arg.startsWith(SWITCH))?.slice(SWITCH.length) ?? '';
  const features = asked.split(',').filter(Boolean);
  if (isWaylandSession(env) && !features.includes(SCREEN_CAPTURE)) features.push(SCREEN_CAPTURE);
  return features;
}
