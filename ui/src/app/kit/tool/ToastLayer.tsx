import { useEffect } from 'react';
import { useStore } from '../../store.ts';
import { toastStore } from '../toast.ts';
import { TkToast } from './Messages.tsx';

/** Shows the app's toast for as long as it asks; the app shell mounts it once. */
export function ToastLayer() {
  const toast = useStore(toastStore);
  useEffect(() => {
    if (!toast) return;
    const timer = setTimeout(() => toastStore.dismiss(toast.id), toast.duration);
    return () => clearTimeout(timer);
  }, [toast]);

  if (!toast) return null;
  return (
    <div className="app-toast-layer">
      <TkToast key={toast.id} message={toast.message} tone={toast.tone} />
    </div>
  );
}
