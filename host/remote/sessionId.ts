/** Whether a session's id is safe to use in a socket's path and in an address. */
export const isOScreenSessionId = (id: string): boolean => /^[A-Za-z0-9_-]{1,128}$/.test(id);
