/** The desktop lacks something that the client needs. The message is meant for the user. */
export class PlatformError extends Error {}
