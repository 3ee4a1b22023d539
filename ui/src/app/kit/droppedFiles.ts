/** The local paths of the dropped files. Files without a path are skipped. */
export function droppedFilePaths(event: { dataTransfer: DataTransfer | null }): string[] {
  const files: (File & { path?: string })[] = Array.from(event.dataTransfer?.files ?? []);
  return files.map((file) => globalThis.desktopBridge?.getPathForFile?.(file) || file.path || '').filter(Boolean);
}
