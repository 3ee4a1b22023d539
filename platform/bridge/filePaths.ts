import type { Session } from '../devtools.ts';

/** The type of console message that carries files. Only the page's bridge uses it. */
export const FILE_QUESTION = 'dirxml';

/** Finds the paths of files that a page was given. The page asks by logging `[pass, id, ...files]` to its console. */
export function answerFilePaths(session: Session, answer: (pass: unknown, id: number, paths: string[]) => void) {
  session.on('Runtime.consoleAPICalled', async ({ type, args: [pass, id, ...files] }) => {
    if (type !== FILE_QUESTION) return;
    const paths = files.map(({ objectId }) =>
      // A file that was created in the page has no path.
      session.send('DOM.getFileInfo', { objectId: objectId ?? '' }).then(
        ({ path }) => path,
        () => '',
      ),
    );
    answer(pass?.value, Number(id?.value), await Promise.all(paths));
  });
}
