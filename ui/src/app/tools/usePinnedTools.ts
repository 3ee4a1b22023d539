import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { shownError } from '../shownError.ts';
import { getWidgetWindowState, requestOpenWidget, requestRemoveWidget } from './toolWindows.ts';

interface PinnedTools {
  ids: readonly string[];
  /** A tool is being pinned or unpinned. */
  isChanging: boolean;
  toggle: (toolId: string) => void;
}

export function usePinnedTools(showError: (text: string) => void): PinnedTools {
  const { t } = useTranslation();
  const [ids, setIds] = useState<readonly string[]>([]);
  const [isChanging, setChanging] = useState(false);
  useEffect(() => {
    const none = () => {}; // Without an answer, no tool is shown as pinned.
    getWidgetWindowState().then(({ ok, activeWidgetIds }) => ok && setIds(activeWidgetIds ?? []), none);
  }, []);

  const toggle = async (toolId: string) => {
    if (isChanging) return;
    const isPinned = ids.includes(toolId);
    showError('');
    setChanging(true);
    try {
      if (isPinned) await requestRemoveWidget(toolId);
      else if (!(await requestOpenWidget(toolId))) throw new Error();
      setIds((before) => (isPinned ? before.filter((id) => id !== toolId) : [...before, toolId]));
    } catch (error) {
      showError(shownError(error, t(isPinned ? 'widgets.errors.removeFailed' : 'widgets.errors.openFailed')));
    }
    setChanging(false);
  };
  return { ids, isChanging, toggle: (toolId) => void toggle(toolId) };
}
