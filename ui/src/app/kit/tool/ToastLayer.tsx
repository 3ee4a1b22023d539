import { useStore } from '../../store.ts';
import { toastStore } from '../toast.ts';
import { useExpiry } from '../useExpiry.ts';
import { TkToast } from './Messages.tsx';

/** Shows the current toast for its duration. It is part of the app shell. */
export function ToastLayer() {
  const toast = useStore(toastStore);
  useExpiry(toast, toast?.duration ?? 0, () => toastStore.dismiss(toast?.id));
  if (!toast) return null;
  return (
    <div className="app-toast-layer">
      <TkToast key={toast.id} message={toast.message} tone={toast.tone} />
    </div>
  );
}
