import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createFakeBridge } from '../../../testing/fakeBridge.ts';
import { systemClock } from '../../clock.ts';
import { startLanguages } from '../../i18n.ts';
import ConsentDialog from './ConsentDialog.tsx';
import { createConsent } from './consent.ts';

beforeAll(startLanguages);
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('the countdown starts again with another request, also for the same session', () => {
  document.body.innerHTML = '<div id="app-overlays"></div>';
  const fake = createFakeBridge();
  globalThis.desktopBridge = fake.bridge;
  const consent = createConsent(systemClock);
  consent.start();
  render(<ConsentDialog consent={consent} />);
  const ask = () =>
    act(() => fake.push('rdp-session', { type: 'session_request', session_id: 's', ts: Date.now(), source: 'socket' }));
  ask();
  act(() => vi.advanceTimersByTime(20_000));
  screen.getByText('Declines automatically in 40 s');
  ask();
  expect(screen.getByText(/^Declines automatically/).textContent).toBe('Declines automatically in 60 s');
});
