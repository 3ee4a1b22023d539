/*
 * Lets a handler written for web Request and Response objects answer Node's HTTP requests,
 * streaming the bodies both ways.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';

/** Starts a web server for this computer only, and returns its address. */
export function serveWeb(answer: (request: Request) => Promise<Response>): Promise<string> {
  const server = createServer(async (incoming, outgoing) => {
    const { method, headers, url } = incoming;
    // Of the headers, the handler sees just Authorization, empty when absent; a POST body is
    // passed on as a stream, which needs half duplex.
    const request = new Request(`http://localhost${url}`, {
      method,
      headers: { Authorization: headers.authorization ?? '' },
      ...(method === 'POST' && { body: Readable.toWeb(incoming) as BodyInit, duplex: 'half' }),
    });
    const { status, headers: sent, body } = await answer(request);
    outgoing.writeHead(status, Object.fromEntries(sent));
    // The client may have disconnected.
    await pipeline(Readable.fromWeb(body as ReadableStream), outgoing).catch(() => outgoing.destroy());
  });
  // The server alone doesn't keep the process alive.
  server.unref();
  return new Promise((resolve) => {
    // Port 0 lets the system pick a free port, known only once listening.
    server.listen(0, '127.0.0.1', () => resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`));
  });
}
