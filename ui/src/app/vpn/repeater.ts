import type { Clock } from '../clock.ts';

export interface Rhythm {
  /** The same work under another name starts afresh. */
  name: string;
  first: number;
  every: number;
  work: () => void;
}

/** Does one thing again and again while it is asked to. */
export class Repeater {
  #clock: Clock;
  #name = '';
  #stop = () => {};

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  follow(rhythm: Rhythm | null): void {
    const name = rhythm?.name ?? '';
    if (name === this.#name) return;
    this.#stop();
    this.#name = name;
    if (rhythm) this.#schedule(rhythm, rhythm.first);
  }

  #schedule(rhythm: Rhythm, wait: number): void {
    this.#stop = this.#clock.after(wait, () => {
      this.#schedule(rhythm, rhythm.every);
      rhythm.work();
    });
  }
}
