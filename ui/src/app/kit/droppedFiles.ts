/** The local paths of files dropped from the desktop; a file without one is left out. */
export function droppedFilePaths(event: { dataTransfer: DataTransfer | null }): string[] {
  const files: (File & { path?: string })[] = Array.from(event.dataTransfer?.files ?? []);
  return files.map((file) => globalThis.desktopBridge?.getPathForFile?.(file) || file.path || '').filter(Boolean);
}
