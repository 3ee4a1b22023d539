import { act, configure, getConfig } from '@testing-library/react';
import { vi } from 'vitest';

// Testing Library only lets the time of fake timers pass if it finds those of another test runner.
Object.assign(globalThis, { jest: { advanceTimersByTime: vi.advanceTimersByTime.bind(vi) } });

configure({
  // Code that a page loads on demand may take seconds on a busy machine.
  asyncUtilTimeout: 30_000,
  // No time passes while code is loaded.
  unstable_advanceTimersWrapper: (advance) =>
    act(async () => {
      await vi.dynamicImportSettled();
      return advance();
    }),
  // The texts of the page explain a failure better than its elements. While a test still waits, nobody reads them.
  getElementError(message) {
    const isWaiting = Reflect.get(getConfig(), '_disableExpensiveErrorDiagnostics');
    // biome-ignore lint/performance/useDomNodeTextContent: it keeps the lines apart
    const whole = isWaiting ? message : `${message}\n\nThe page shows:\n${document.body.innerText}`;
    return Object.assign(new Error(whole ?? ''), { name: 'TestingLibraryElementError' });
  },
});
