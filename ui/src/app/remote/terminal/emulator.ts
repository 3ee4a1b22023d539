import { Terminal } from '@xterm/xterm';
import { TERMINAL_DEFAULT_COLS, TERMINAL_DEFAULT_ROWS } from './remoteTerminal.ts';

/** The commands to insert, delete and scroll lines, to move to another tab stop, and to repeat a character. */
export const REPEATED = ['L', 'M', 'S', 'T', 'I', 'Z', 'b'];
/** Far more than any screen needs. A few bytes could ask for billions, which would take up all memory or take hours. */
const MOST_REPEATS = 1000;

export function createEmulator(): Terminal {
  const emulator = new Terminal({
    cols: TERMINAL_DEFAULT_COLS,
    rows: TERMINAL_DEFAULT_ROWS,
    cursorBlink: true,
    convertEol: false,
    fontFamily: 'ui-monospace, "DejaVu Sans Mono", "Liberation Mono", monospace',
    fontSize: 13,
    scrollback: 5000,
    allowTransparency: true,
    allowProposedApi: false,
    // Links from the other computer must not open.
    linkHandler: { activate: () => {} },
  });
  for (const final of REPEATED)
    emulator.parser.registerCsiHandler({ final }, ([times]) => Number(times) > MOST_REPEATS);
  return emulator;
}
