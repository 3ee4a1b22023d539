import { sanitizeNotificationText } from './noticeText.ts';
import type { Services } from './services.ts';
import type { MainWindow } from './windows/mainWindow.ts';

export type ShowNativeNotification = ReturnType<typeof createNativeNotifications>;

/** The client's notices on the desktop. A click on one brings the main window forward. */
export function createNativeNotifications(
  { platform: { notices }, paths, words }: Pick<Services, 'platform' | 'paths' | 'words'>,
  mainWindow: Pick<MainWindow, 'focusMainWindow'>,
) {
  return function showNativeNotification(title: string, body: unknown): void {
    if (!notices.supported) return;
    notices.show({
      title: words.say(title),
      body: sanitizeNotificationText(typeof body === 'string' ? words.say(body) : body),
      icon: paths.resolveResourcePath('res', 'app_icon.png'),
      onClick: mainWindow.focusMainWindow,
    });
  };
}
