/** A simulated command line. */
export interface Shell {
  type(input: string): void;
  resize(columns: number, rows: number): void;
}

const PROMPT = '\x1b[32mana@remote\x1b[0m:\x1b[34m~\x1b[0m$ ';
/** Escape sequences, such as those of the arrow keys, which this shell ignores. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with one
const SEQUENCES = /\x1b\[[\d;?]*[A-Za-z~]/g;
const FILES = ['\x1b[34mDocuments\x1b[0m', 'notes.txt', 'report-2025.pdf'];

export function createShell(write: (output: string) => void, exit: (code: number) => void): Shell {
  let line = '';
  let size = '120x30';
  const commands: Record<string, (words: string) => string> = {
    help: () => `Commands: ${Object.keys(commands).join(', ')}`,
    ls: () => FILES.join('  '),
    echo: (words) => words,
    size: () => size,
    colours: () => Array.from({ length: 16 }, (_, at) => `\x1b[38;5;${at}m■■\x1b[0m`).join(' '),
    /** Prints more than a window can show at once. */
    flood: (words) => Array.from({ length: Number(words) || 10_000 }, (_, at) => `line ${at + 1}`).join('\r\n'),
    clear: () => '\x1b[2J\x1b[H',
  };

  function run(): void {
    const [name = '', ...words] = line.trim().split(' ');
    line = '';
    write('\r\n');
    if (name === 'exit') {
      exit(Number(words[0]) || 0);
      return;
    }
    const command = commands[name];
    const answer = command ? command(words.join(' ')) : name && `${name}: command not found`;
    write(answer ? `${answer}${name === 'clear' ? '' : '\r\n'}${PROMPT}` : PROMPT);
  }

  write(`Welcome. "help" lists what this computer can do.\r\n${PROMPT}`);
  return {
    type(input) {
      for (const key of input.replace(SEQUENCES, '')) {
        if (key === '\r') run();
        else if (key === '\x7f') {
          if (line) write('\b \b');
          line = line.slice(0, -1);
        } else if (key === '\x03') {
          line = '';
          write(`^C\r\n${PROMPT}`);
        } else if (key >= ' ') {
          line += key;
          write(key);
        }
      }
    },
    resize(columns, rows) {
      size = `${columns}x${rows}`;
    },
  };
}
