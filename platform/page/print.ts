import { open } from 'node:fs/promises';
import type { Session } from '../devtools.ts';

/** Long messages from the browser are slow. */
const PIECE_BYTES = 256 * 1024;

/** Saves the page as a new PDF file. The page's styles determine the size of each sheet, and there are no margins. */
export async function printPage(session: Session, file: string): Promise<void> {
  // The browser never answers if the page's process ends, for example because its images need too much memory.
  const crashed = new Promise<never>((_, reject) =>
    session.on('Inspector.targetCrashed', () => reject(new Error('The page has crashed.'))),
  );
  const printed = session.send('Page.printToPDF', {
    transferMode: 'ReturnAsStream',
    preferCSSPageSize: true,
    printBackground: true,
    marginTop: 0,
    marginBottom: 0,
    marginLeft: 0,
    marginRight: 0,
  });
  const { stream: handle = '' } = await Promise.race([printed, crashed]);
  const output = await open(file, 'wx', 0o600);
  try {
    for (let isRead = false; !isRead; ) {
      const { data, base64Encoded, eof } = await session.send('IO.read', { handle, size: PIECE_BYTES });
      await output.writeFile(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'));
      isRead = eof;
    }
  } finally {
    await output.close();
    session.tell('IO.close', { handle });
  }
}
