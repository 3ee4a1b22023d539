/** Whether a session's id may stand in the path of a socket and in the address of a window. */
export const isOScreenSessionId = (id: string): boolean => /^[A-Za-z0-9_-]{1,128}$/.test(id);
