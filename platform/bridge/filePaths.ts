import type { Session } from '../devtools.ts';

/** The one kind of console message that carries files; the page's bridge alone writes it. */
export const FILE_QUESTION = 'dirxml';

/** Answers where the files lie that a page was given: `[pass, id, ...files]`, told by way of the console. */
export function answerFilePaths(session: Session, answer: (pass: unknown, id: number, paths: string[]) => void) {
  session.on('Runtime.consoleAPICalled', async ({ type, args: [pass, id, ...files] }) => {
    if (type !== FILE_QUESTION) return;
    const paths = files.map(({ objectId }) =>
      // A file that was made in the page lies nowhere.
      session.send('DOM.getFileInfo', { objectId: objectId ?? '' }).then(
        ({ path }) => path,
        () => '',
      ),
    );
    answer(pass?.value, Number(id?.value), await Promise.all(paths));
  });
}
