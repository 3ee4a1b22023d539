/**
 * Parses a line that the backend pushed: either JSON or the `repr` of a Python dict.
 *
 * The latter needs a parser of its own. Replacing the quotes and parsing the result as JSON would fail for texts with
 * apostrophes, and would allow a text to inject fields.
 */
export function parsePipePayload(line: string): unknown {
  const text = line.trim();
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    return parsePythonLiteral(text);
  }
}

/** The literal's value; null for anything that JSON cannot represent (tuples, inf, nan, bytes). */
function parsePythonLiteral(text: string): unknown {
  try {
    return new LiteralReader(text).read();
  } catch {
    return null;
  }
}

const WORDS: Record<string, boolean | null> = {
  True: true,
  False: false,
  None: null,
  true: true,
  false: false,
  null: null,
};
const SIMPLE_ESCAPES: Record<string, string> = {
  '\\': '\\',
  "'": "'",
  '"': '"',
  a: '\x07',
  b: '\b',
  f: '\f',
  n: '\n',
  r: '\r',
  t: '\t',
  v: '\v',
  '\n': '',
};
const HEX_ESCAPE_LENGTHS: Record<string, number> = { x: 2, u: 4, U: 8 };

class LiteralReader {
  private at = 0;

  private readonly text: string;

  constructor(text: string) {
    this.text = text;
  }

  read(): unknown {
    const value = this.value();
    this.skipSpace();
    if (this.at < this.text.length) this.fail();
    return value;
  }

  private value(): unknown {
    this.skipSpace();
    const next = this.text[this.at];
    if (next === '{') return Object.fromEntries(this.items('{', '}', () => this.entry()));
    if (next === '[') return this.items('[', ']', () => this.value());
    if (next === "'" || next === '"') return this.string(next);
    const word = this.take(/[A-Za-z]+/y);
    if (word) return Object.hasOwn(WORDS, word) ? WORDS[word] : this.fail();
    const number = Number(this.take(/[+-]?(\d+(\.\d*)?|\.\d+)([eE][+-]?\d+)?/y) || this.fail());
    return Number.isFinite(number) ? number : this.fail();
  }

  private entry(): [string, unknown] {
    const key = this.value();
    if (typeof key !== 'string' && typeof key !== 'number') this.fail();
    this.expect(':');
    return [String(key), this.value()];
  }

  private items<T>(open: string, close: string, item: () => T): T[] {
    const found: T[] = [];
    this.expect(open);
    while (!this.takes(close)) {
      if (found.length) this.expect(',');
      if (found.length && this.takes(close)) break;
      found.push(item());
    }
    return found;
  }

  private string(quote: string): string {
    const plain = quote === "'" ? /[^'\\]+/y : /[^"\\]+/y;
    let result = '';
    for (this.at += 1; this.text[this.at] !== quote; ) {
      if (this.at >= this.text.length) this.fail();
      result += this.text[this.at] === '\\' ? this.escape() : this.take(plain);
    }
    this.at += 1;
    return result;
  }

  private escape(): string {
    const kind = this.text[this.at + 1] ?? this.fail();
    const octal = this.take(/\\[0-7]{1,3}/y);
    if (octal) return String.fromCharCode(Number.parseInt(octal.slice(1), 8));
    this.at += 2;
    if (Object.hasOwn(SIMPLE_ESCAPES, kind)) return SIMPLE_ESCAPES[kind] as string;
    const length = HEX_ESCAPE_LENGTHS[kind];
    if (!length) return `\\${kind}`; // Python keeps the backslash of an unknown escape.
    const digits = this.text.slice(this.at, this.at + length);
    if (!/^[\da-fA-F]+$/.test(digits) || digits.length !== length) this.fail();
    this.at += length;
    return String.fromCodePoint(Number.parseInt(digits, 16));
  }

  private skipSpace(): void {
    this.take(/\s+/y);
  }
  private take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const found = pattern.exec(this.text)?.[0] ?? '';
    this.at += found.length;
    return found;
  }
  private takes(mark: string): boolean {
    this.skipSpace();
    if (this.text[this.at] !== mark) return false;
    this.at += 1;
    return true;
  }
  private expect(mark: string): void {
    if (!this.takes(mark)) this.fail();
  }
  private fail(): never {
    throw new SyntaxError(`Unexpected text at ${this.at}`);
  }
}
