import type { XEvent } from 'x11';
import type { Clipboard } from '../types.ts';
import { readProperty, type XConnection } from './connection.ts';

/** The program that owns the clipboard answers immediately or not at all. */
const ANSWER_MS = 1000;

/** Reads and clears the X11 clipboard, regardless of the focus. */
export function createClipboard(connection: XConnection): Clipboard {
  const { client, root, atoms } = connection;
  const { CLIPBOARD, CLIPBOARD_TEXT, TARGETS, ATOM, UTF8_STRING } = atoms;
  const ours = client.AllocID();
  client.CreateWindow(ours, root, -10, -10, 1, 1, 0, 0, 0, 0, {});
  client.on('event', (event) => {
    if (event.name === 'SelectionRequest' && event.owner === ours) handOutNothing(event);
  });

  /** Answers every request for the clipboard with an empty text. */
  function handOutNothing({ requestor = 0, selection = 0, target = 0, property = 0, time = 0 }: XEvent): void {
    const place = property || target;
    if (target === TARGETS) client.ChangeProperty(0, requestor, place, ATOM, 32, [TARGETS, UTF8_STRING]);
    else client.ChangeProperty(0, requestor, place, target, 8, Buffer.alloc(0));
    const answer = { name: 'SelectionNotify', requestor, selection, target, property: place, time } as const;
    client.SendEvent(requestor, false, 0, answer);
  }

  return {
    readText: () =>
      new Promise((resolve) => {
        const end = () => {
          clearTimeout(timer);
          client.off('event', onEvent);
          resolve(readProperty(connection, ours, 'CLIPBOARD_TEXT').then(String));
        };
        const timer = setTimeout(end, ANSWER_MS);
        const onEvent = ({ name, requestor }: XEvent) => {
          if (name === 'SelectionNotify' && requestor === ours) end();
        };
        client.on('event', onEvent);
        client.DeleteProperty(ours, CLIPBOARD_TEXT);
        client.ConvertSelection(ours, CLIPBOARD, UTF8_STRING, CLIPBOARD_TEXT, 0);
      }),
    // The client has to own the clipboard, because a clipboard manager would otherwise restore the old content.
    clear: () => client.SetSelectionOwner(ours, CLIPBOARD, 0),
  };
}
