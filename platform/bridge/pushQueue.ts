import type { BridgeHost } from '../types.ts';
import type { Frame } from './webSocket.ts';
import { pack } from './wire.ts';

type Outdates = (newer: unknown, older: unknown) => boolean;

/** Pushes for a busy page. Each one replaces those that it outdates. */
interface PushQueue {
  /** Returns false for pushes that never become outdated, which the queue does not handle. */
  add(channel: string, payload: unknown): boolean;
  next(): Frame[];
  clear(): void;
}

export function createPushQueue(rules: BridgeHost['outdates']): PushQueue {
  let queue: { channel: string; payload: unknown; frames: Frame[] }[] = [];
  return {
    add(channel, payload) {
      const outdates = (rules as Record<string, Outdates | undefined>)[channel];
      if (!outdates) return false;
      const frames = pack(['push', channel, payload, true]);
      for (;;) {
        const last = queue.findLastIndex((older) => older.channel === channel);
        if (last < 0 || !outdates(payload, queue[last]?.payload)) break;
        queue.splice(last, 1);
      }
      queue.push({ channel, payload, frames });
      return true;
    },
    next: () => queue.shift()?.frames ?? [],
    clear() {
      queue = [];
    },
  };
}
