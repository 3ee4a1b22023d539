import type { OwnTextName } from '../contract/index.ts';
import { sanitizeNotificationText } from './noticeText.ts';
import type { Services } from './services.ts';
import type { MainWindow } from './windows/mainWindow.ts';

export type ShowNativeNotification = ReturnType<typeof createNativeNotifications>;

/** Shows desktop notices. Clicking one brings the main window forward. */
export function createNativeNotifications(
  { platform: { notices }, words }: Pick<Services, 'platform' | 'words'>,
  mainWindow: Pick<MainWindow, 'focusMainWindow'>,
) {
  return function showNativeNotification(title: OwnTextName, body: unknown): void {
    if (!notices.supported) return;
    void notices.show({
      title: words.say(title),
      body: sanitizeNotificationText(body),
      onClick: mainWindow.focusMainWindow,
    });
  };
}
