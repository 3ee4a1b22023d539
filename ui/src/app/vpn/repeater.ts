import type { Clock } from '../clock.ts';

export interface Rhythm {
  /** The timer starts again when the name changes. */
  name: string;
  first: number;
  every: number;
  work: () => void;
}

/** Repeats work until it gets another rhythm or null. */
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
