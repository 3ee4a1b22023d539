import { requestMainWindowClose } from '../../kit/mainWindow.ts';
import { minimizeWidgetWindow } from '../toolWindows.ts';

/** Closes the window around the assistant. The main window only hides, and the browser leaves that to the host. */
export async function leaveWindow(): Promise<void> {
  if (await minimizeWidgetWindow().catch(() => false)) window.close();
  else requestMainWindowClose();
}
