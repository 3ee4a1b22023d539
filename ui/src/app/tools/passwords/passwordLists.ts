import '../../../../assets/passwords/LICENCES.txt?no-inline';
import commonUrl from '../../../../assets/passwords/common_passwords.txt?no-inline';
import wordsUrl from '../../../../assets/passwords/eff_large_wordlist.txt?no-inline';
import { createStore, type Readable } from '../../store.ts';
import { fetchAsset, loadOnce } from '../loadOnce.ts';

/** Common passwords, and the words for suggested passphrases. */
export interface PasswordLists {
  /** The most common passwords in lower case, each with its rank; 0 is the most common one. */
  ranks: ReadonlyMap<string, number>;
  words: readonly string[];
  wordSet: ReadonlySet<string>;
}

const lists = createStore<PasswordLists>({ ranks: new Map(), words: [], wordSet: new Set() });

/** Empty until they have been loaded. */
export const passwordLists: Readable<PasswordLists> = lists;

/** Also resolves if the lists could not be loaded. The next call then tries again. */
export const loadPasswordLists = loadOnce(async () => {
  const texts = [commonUrl, wordsUrl].map(async (address) => (await fetchAsset(address)).text());
  const [common = '', words = ''] = await Promise.all(texts);
  lists.setState(readPasswordLists(common, words));
});

/** The first line of the common passwords is a heading. In the other list, a number for dice precedes each word. */
export function readPasswordLists(common: string, dicedWords: string): PasswordLists {
  const ranks = new Map<string, number>();
  for (const [rank, entry] of linesOf(common).slice(1).entries()) {
    const password = entry.trim().toLowerCase();
    if (!ranks.has(password)) ranks.set(password, rank);
  }
  const words = linesOf(dicedWords).map((line) => line.slice(line.lastIndexOf('\t') + 1).trim());
  return { ranks, words, wordSet: new Set(words) };
}

const linesOf = (text: string): string[] => text.split(/\r?\n/).filter((line) => line.trim() !== '');
