import { shownError } from '../shownError.ts';
import { createStore, type Readable } from '../store.ts';

/** The text of a tool's error notice: the latest error of an action that has not succeeded since. */
export class FailureNotice {
  readonly text: Readable<string>;
  #text = createStore('');
  /** Error texts by action, the latest one last. */
  #failures = new Map<string, string>();

  constructor() {
    this.text = this.#text;
  }

  /**
   * Returns undefined if the work fails. For an automatic retry, the error is not shown again, because the user may
   * have closed the notice.
   */
  async attempt<Result>(action: string, work: () => Promise<Result>, isRetry = false): Promise<Result | undefined> {
    try {
      const result = await work();
      this.#failures.delete(action);
      this.#show();
      return result;
    } catch (error) {
      if (!isRetry) this.add(action, error);
      return undefined;
    }
  }

  add(action: string, error: unknown): void {
    this.#failures.delete(action);
    this.#failures.set(action, shownError(error));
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
