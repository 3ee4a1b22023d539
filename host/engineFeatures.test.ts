import { expect, test } from 'vitest';
import { engineFeatures } from './engineFeatures.ts';

const capture = 'WebRTCPipeWireCapturer';

test.each<[string, NodeJS.ProcessEnv, string[], string[]]>([
  ['Wayland by name', { XDG_SESSION_TYPE: 'Wayland' }, [], [capture]],
  ['Wayland by its display', { WAYLAND_DISPLAY: 'wayland-0' }, ['--enable-features=Other'], ['Other', capture]],
  ['named already', { XDG_SESSION_TYPE: 'wayland' }, [`--enable-features=${capture},Other`], [capture, 'Other']],
  ['X11 beside a Wayland display', { XDG_SESSION_TYPE: 'x11', WAYLAND_DISPLAY: 'wayland-0' }, [], []],
])('%s', (_name, env, args, features) => {
  expect(engineFeatures(env, args)).toEqual(features);
});
