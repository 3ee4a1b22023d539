export const COPIED_SECONDS = 30;

/** The host empties the clipboard later, whatever window has the focus by then. */
export async function copyPasswordWithAutoClear(password: string): Promise<void> {
  await navigator.clipboard.writeText(password);
  globalThis.desktopBridge?.clearCopiedSecret?.(password);
}
