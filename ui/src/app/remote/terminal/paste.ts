/** What of the emulator's input was pasted, and would run before its user has read it. */
const LINE_BREAK = /\r\n|\r|\n/;
const ESCAPE = '\x1b';
/** A program may want to know where a paste begins and ends. */
const PASTE_MARKS = [`${ESCAPE}[200~`, `${ESCAPE}[201~`];
/** Enter with the Alt key held. */
const ALT_ENTER = `${ESCAPE}\r`;
const PASTE_CONFIRM_MIN_LINES = 2;

/** The emulator's own answer to a question of the remote program: the cursor's place, or what it can do. */
const TERMINAL_REPLY_PATTERN = /^\[(?:\d+;\d+R|[?>][\d;]*c|[\d;]*c)$/;

export const isTerminalReply = (text: string): boolean =>
  text.startsWith(ESCAPE) && TERMINAL_REPLY_PATTERN.test(text.slice(1));

const linesOf = (text: string): string[] =>
  PASTE_MARKS.reduce((rest, mark) => rest.replaceAll(mark, ''), text).split(LINE_BREAK);

export const needsConfirmation = (text: string): boolean =>
  text.length > 1 && text !== ALT_ENTER && linesOf(text).length >= PASTE_CONFIRM_MIN_LINES;

export const countLines = (text: string): number => Math.max(1, linesOf(text).filter(Boolean).length);
