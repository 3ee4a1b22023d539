/** The app shows one toast at a time. A new one replaces it immediately. */
import { plainText } from '../plainText.ts';
import { createStore } from '../store.ts';

export const DEFAULT_TOAST_DURATION_MS = 3200;
/** For failures that the user does not expect, or may not notice at once. */
export const FAILURE_TOAST_MS = 8000;

export type ToastTone = 'success' | 'info' | 'error';

interface ToastMessage {
  id: number;
  message: string;
  tone: ToastTone;
  duration: number;
}

const current = createStore<ToastMessage | null>(null);
let nextId = 1;

export const toastStore = {
  getState: current.getState,
  subscribe: current.subscribe,
  show(message: string | null | undefined, options: { tone?: ToastTone; duration?: number } = {}): void {
    const text = plainText(message);
    if (!text) return;
    const { tone = 'success', duration = DEFAULT_TOAST_DURATION_MS } = options;
    current.setState({ id: nextId++, message: text, tone, duration });
  },
  /** With an id, does nothing if another toast is shown by now. */
  dismiss(id?: number): void {
    if (id === undefined || id === current.getState()?.id) current.setState(null);
  },
};
