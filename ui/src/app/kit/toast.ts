/** The app's one toast. A newer one takes the place of the older at once. */
import { plainText } from '../plainText.ts';
import { createStore } from '../store.ts';

export const DEFAULT_TOAST_DURATION_MS = 3200;

export type ToastTone = 'success' | 'info' | 'error';

export interface ToastMessage {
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
  /** With an id, only when that toast is still the one shown. */
  dismiss(id?: number): void {
    if (id === undefined || id === current.getState()?.id) current.setState(null);
  },
};
