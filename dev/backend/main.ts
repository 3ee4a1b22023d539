/** The simulated backend as the program that the host starts: JSON lines in and out, pushes to its sockets. */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { BackendRecord } from '../../contract/index.ts';
import { writeJsonFile } from '../../host/jsonFile.ts';
import { createLineReader } from '../../host/lineReader.ts';
import { appDataDir, runtimeDir } from '../../host/paths.ts';
import { systemClock } from '../../ui/src/app/clock.ts';
import { createAsk } from './ask.ts';
import { serveCompany } from './companyServer.ts';
import { serveControl } from './control.ts';
import { createDial } from './dial.ts';
import { createFileLocker } from './fileLocker.ts';
import { createPushSockets } from './pushSockets.ts';
import { sceneCalled } from './scenes.ts';
import { serveSignInPage } from './signInPage.ts';
import { createSimulation } from './simulation.ts';
import type { Disk } from './world.ts';

const appData = appDataDir(process.env);
const sockets = runtimeDir(process.env);
const scene = sceneCalled(process.env.ORVEX_SCENE || 'account');

const disk: Disk = {
  exists: (path) => existsSync(join(appData, path)),
  read: (path) => (disk.exists(path) ? readFileSync(join(appData, path), 'utf8') : ''),
  write(path, content, encoding) {
    mkdirSync(dirname(join(appData, path)), { recursive: true });
    // A full disk leaves the older file.
    const unfinished = join(appData, `${path}.part`);
    writeFileSync(unfinished, content, encoding);
    renameSync(unfinished, join(appData, path));
  },
  remove: (path) => rmSync(join(appData, path), { force: true }),
};

function crash(error: string, request: string): never {
  writeJsonFile(join(appData, 'cnf/backend-crash.json'), { ts: Date.now() / 1000, error, request });
  process.exit(1);
}

const simulation = createSimulation({
  clock: systemClock,
  disk,
  locker: createFileLocker(),
  push: createPushSockets(sockets),
  ask: createAsk(sockets),
  dial: createDial(sockets),
  crash,
  scene,
  signInPage: await serveSignInPage(),
  companyServer: await serveCompany((request) => simulation.answerForCompany(request)),
});
serveControl(simulation, sockets);

const read = createLineReader((line) => {
  const request: BackendRecord = JSON.parse(line);
  simulation.answer(request).then(
    (reply) => process.stdout.write(`${JSON.stringify(reply)}\n`),
    (error) => crash(String(error), String(request.path ?? request.action)),
  );
});
/** Of a large file's content only the beginning is kept: all of it would fit into no text. */
const KEPT_CONTENT = 1024 * 1024;
let content = 0;
process.stdin
  .on('data', (bytes) => {
    content = bytes.includes('"') || bytes.includes('\n') ? 0 : content + bytes.length;
    if (content < KEPT_CONTENT) read(bytes);
  })
  .on('close', () => process.exit(0));
// By itself it would end without putting its work in order.
process.on('SIGTERM', () => process.exit(0));
