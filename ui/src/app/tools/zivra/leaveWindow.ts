import { requestMainWindowClose } from '../../kit/mainWindow.ts';
import { minimizeWidgetWindow } from '../toolWindows.ts';

/** Closes the assistant's own window, or hides the main window if the assistant is shown there. */
export async function leaveWindow(): Promise<void> {
  if (await minimizeWidgetWindow().catch(() => false)) window.close();
  else requestMainWindowClose();
}
