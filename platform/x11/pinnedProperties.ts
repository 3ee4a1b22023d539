import { type AtomName, answer, type XConnection } from './connection.ts';

export type PinProperty = (name: AtomName, type: AtomName, format: 8 | 32, data: Buffer) => void;

/** Sets properties of a window, and restores them when the browser overwrites them, which it sometimes does. */
export function createPinnedProperties({ client, atoms }: XConnection, window: number) {
  const pinned = new Map<number, { type: number; format: 8 | 32; data: Buffer }>();

  const pin: PinProperty = (name, type, format, data) => {
    pinned.set(atoms[name], { type: atoms[type], format, data });
    client.ChangeProperty(0, window, atoms[name], atoms[type], format, data);
  };

  /** Has to be called whenever a property has changed. */
  async function putBack(name: number): Promise<void> {
    const wanted = pinned.get(name);
    if (!wanted) return;
    const { data } = await answer<{ data: Buffer }>((done) =>
      client.GetProperty(0, window, name, 0, 0, 65536, done),
    ).catch(() => wanted);
    if (pinned.get(name) === wanted && !data.equals(wanted.data))
      client.ChangeProperty(0, window, name, wanted.type, wanted.format, wanted.data);
  }

  return { pin, putBack };
}
