import { stat } from 'node:fs/promises';

const PATH_MAX_LENGTH = 4096;

/** Whether a value from a page is the path of an existing file. Links are followed. */
export const isExistingFile = async (path: unknown): Promise<boolean> => (await lookUp(path))?.isFile() ?? false;

export const isExistingFolder = async (path: unknown): Promise<boolean> => (await lookUp(path))?.isDirectory() ?? false;

const lookUp = async (path: unknown) =>
  typeof path === 'string' && path.length < PATH_MAX_LENGTH ? stat(path).catch(() => null) : null;
