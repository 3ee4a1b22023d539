/** The desktop lacks something that is needed; the message says what, and is fit to show. */
export class PlatformError extends Error {}
