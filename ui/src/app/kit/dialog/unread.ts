/** A question cannot be accepted this soon, because it may have appeared just before a click on something else. */
export const UNREAD_MS = 500;
