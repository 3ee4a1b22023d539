/** Works with paths of any system. Empty if the path ends with a separator. */
export const fileNameOfPath = (path: string): string => path.split(/[/\\]/).at(-1) ?? '';

/** The name of a file in lists. */
export const fileTitle = (path: string): string => fileNameOfPath(path) || path;
