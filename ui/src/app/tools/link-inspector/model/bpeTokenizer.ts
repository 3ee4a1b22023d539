/** Converts an address into the token ids that the URL model takes as input (byte-level BPE). */

export const MAX_TOKENS = 128;
const UNK_ID = 0;
const CLS_ID = 1;
const SEP_ID = 2;
/** Fills up the model's input after the last token. */
export const PAD_ID = 3;

export interface BpeTokenizer {
  /** Returns 2 to 128 ids. A text that is too long is cut off. */
  encode(text: string): number[];
}

const PIECES = /'s|'t|'re|'ve|'m|'ll|'d| ?\p{L}+| ?\p{N}+| ?[^\s\p{L}\p{N}]+|\s+(?!\S)|\s+/gu;
/** 126 tokens never cover a longer text than this. */
const LONGEST_TEXT = 8192;

export function createBpeTokenizer(json: unknown): BpeTokenizer {
  const { vocab, merges } =
    (json as { model?: { vocab?: Record<string, number>; merges?: unknown } } | null)?.model ?? {};
  if (typeof vocab !== 'object' || vocab === null || !Array.isArray(merges)) {
    throw new Error('not a byte-level BPE tokenizer.json');
  }
  const ids = new Map(Object.entries(vocab));
  const ranks = new Map(merges.map((merge, rank) => [pairOf(merge), rank]));

  /**
   * Repeatedly joins all occurrences of the pair that comes first in the list of merges, until no such pair is left.
   */
  function joinPairs(piece: string): string[] {
    const symbols = Array.from(piece);
    const rankAt = (at: number) => ranks.get(`${symbols[at]} ${symbols[at + 1]}`) ?? Number.POSITIVE_INFINITY;
    const pairs = symbols.slice(1).map((_, at) => rankAt(at));
    for (let best = Math.min(...pairs); Number.isFinite(best); best = Math.min(...pairs)) {
      for (let at = pairs.indexOf(best); at >= 0; at = pairs.indexOf(best, at)) {
        symbols.splice(at, 2, `${symbols[at]}${symbols[at + 1]}`);
        pairs.splice(at, 1);
        if (at > 0) pairs[at - 1] = rankAt(at - 1);
        if (at < pairs.length) pairs[at] = rankAt(at);
      }
    }
    return symbols;
  }

  return {
    encode(text) {
      const encoded = [CLS_ID];
      for (const [piece] of text.slice(0, LONGEST_TEXT).toLowerCase().normalize('NFC').matchAll(PIECES)) {
        for (const symbol of joinPairs(toByteCharacters(piece))) {
          encoded.push(ids.get(symbol) ?? UNK_ID);
          if (encoded.length === MAX_TOKENS - 1) return [...encoded, SEP_ID];
        }
      }
      return [...encoded, SEP_ID];
    },
  };
}

/** A merge is either two texts, or one text with a space in between. Anything else is ignored. */
function pairOf(merge: unknown): string {
  if (typeof merge === 'string') return merge;
  return Array.isArray(merge) && merge.length === 2 ? merge.join(' ') : '';
}

/** Represents each byte by a visible character: its own, or one from U+0100 upwards. */
const BYTE_CHARACTERS = makeByteCharacters();
const toByteCharacters = (text: string): string =>
  Array.from(new TextEncoder().encode(text), (byte) => BYTE_CHARACTERS[byte]).join('');

function makeByteCharacters(): string[] {
  let next = 0x100;
  return Array.from({ length: 256 }, (_, byte) => {
    const isVisible = (byte > 32 && byte < 127) || (byte > 160 && byte !== 173);
    return String.fromCodePoint(isVisible ? byte : next++);
  });
}
