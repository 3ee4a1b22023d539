import { shownError } from '../shownError.ts';
import { createStore, type Readable } from '../store.ts';

/** What a tool's error notice says: the latest failure of something that has not succeeded since. */
export class FailureNotice {
  readonly text: Readable<string>;
  #text = createStore('');
  /** By what was tried. */
  #failures = new Map<string, string>();

  constructor() {
    this.text = this.#text;
  }

  /**
   * Gives what the work gives, or nothing when it fails. What is tried `again` by itself says so only the first time:
   * the user may have put the notice away.
   */
  async attempt<Result>(what: string, work: () => Promise<Result>, again = false): Promise<Result | undefined> {
    try {
      const result = await work();
      this.#failures.delete(what);
      this.#show();
      return result;
    } catch (error) {
      if (!again) this.add(what, error);
      return undefined;
    }
  }

  add(what: string, error: unknown): void {
    this.#failures.delete(what);
    this.#failures.set(what, shownError(error));
    this.#show();
  }

  clear = (): void => {
    this.#failures.clear();
    this.#show();
  };

  #show(): void {
    this.#text.setState([...this.#failures.values()].at(-1) ?? '');
  }
}
