/** What stands behind the last separator, of whichever system the path comes from; empty for a folder's own. */
export const fileNameOfPath = (path: string): string => path.split(/[/\\]/).at(-1) ?? '';

/** How a file is called in a list. */
export const fileTitle = (path: string): string => fileNameOfPath(path) || path;
