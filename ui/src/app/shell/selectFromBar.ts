import { t } from 'i18next';
import { isPageLocked } from '../accountGate.ts';
import { toastStore } from '../kit/toast.ts';
import type { PageKey } from '../routes.ts';
import type { useRoot } from '../useRoot.ts';

/** Opens a page, or shows why it is locked. */
export function selectFromBar(root: ReturnType<typeof useRoot>, page: PageKey): void {
  if (isPageLocked(root.gateActive.getState(), page)) toastStore.show(t('accounts.gate.locked'), { tone: 'info' });
  root.selectPage(page);
}
