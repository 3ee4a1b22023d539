import type { Clipboard } from '../types.ts';
import { eventMask, readProperty, type XConnection } from './connection.ts';

/** Programs that hold the clipboard answer at once, or not at all. */
const ANSWER_MS = 1000;

/** The display's clipboard, which can be read and emptied whatever window has the focus. */
export function createClipboard(connection: XConnection): Clipboard {
  const { client, root, atoms } = connection;
  const { CLIPBOARD, CLIPBOARD_TEXT, UTF8_STRING } = atoms;
  const reader = client.AllocID();
  client.CreateWindow(reader, root, -10, -10, 1, 1, 0, 0, 0, 0, { eventMask: eventMask.property });

  return {
    async readText() {
      client.ConvertSelection(reader, CLIPBOARD, UTF8_STRING, CLIPBOARD_TEXT, 0);
      const text = await arrival();
      client.DeleteProperty(reader, CLIPBOARD_TEXT);
      return text;
    },
    // A clipboard that nobody holds is empty.
    clear: () => client.SetSelectionOwner(0, CLIPBOARD, 0),
  };

  /** What its holder puts down for us. */
  function arrival(): Promise<string> {
    return new Promise((resolve) => {
      const end = async () => {
        clearTimeout(timer);
        client.off('event', onEvent);
        resolve((await readProperty(connection, reader, 'CLIPBOARD_TEXT')).toString());
      };
      const timer = setTimeout(end, ANSWER_MS);
      const onEvent = ({ name, wid, atom }: { name: string; wid: number; atom?: number }) => {
        if (name === 'PropertyNotify' && wid === reader && atom === CLIPBOARD_TEXT) void end();
      };
      client.on('event', onEvent);
    });
  }
}
