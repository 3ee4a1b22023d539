import { useStore } from '../../store.ts';
import { toastStore } from '../toast.ts';
import { useExpiry } from '../useExpiry.ts';
import { TkToast } from './Messages.tsx';

/** Shows the app's toast for as long as it asks; the app shell mounts it once. */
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
