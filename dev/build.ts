import { chmodSync, cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'vite';

/**
 * Makes `build/app`, the folder that an installation places under its `resources/`: the host in one file,
 * the page bundle, the pictures and a launcher. It needs Node.js and a browser, and nothing from npm.
 */
const source = join(import.meta.dirname, '..');
const app = join(source, 'build', 'app');

/** The X11 client's parts that the host never asks for. They are half of its code, and cost time at every start. */
const UNUSED = /\/x11\/lib\/(xserver\/|keysyms|ext\/(dri3|fixes|glx|render|shm|sync|xinput|xkb|xv))/;

rmSync(app, { recursive: true, force: true });
await build({
  configFile: false,
  root: source,
  logLevel: 'warn',
  build: { ssr: 'host/main.ts', target: 'node20', outDir: join(app, 'host') },
  ssr: { noExternal: true },
  plugins: [
    {
      name: 'leave-out-unused',
      load: (id) => (UNUSED.test(id) ? `throw new Error('dev/build.ts leaves out ${basename(id)}')` : null),
    },
  ],
});
await build({ configFile: join(source, 'vite.config.ts'), logLevel: 'warn' });

cpSync(join(source, 'ui/dist'), join(app, 'ui/dist'), { recursive: true });
const drawings = join(source, 'res/src');
cpSync(join(source, 'res'), join(app, 'res'), { recursive: true, filter: (path) => path !== drawings });

const { name, productName, version, type, engines } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'));
writeFileSync(join(app, 'package.json'), `${JSON.stringify({ name, productName, version, type, engines }, null, 2)}\n`);

const launcher = join(app, 'orvex-client');
writeFileSync(
  launcher,
  `#!/bin/sh
# Starts Orvex Client. A desktop session may know fewer folders of programs than a terminal.
PATH="$PATH:/usr/local/bin:/usr/bin"
if ! command -v node >/dev/null; then
  echo 'Orvex Client needs Node.js 20 or newer.' >&2
  exit 1
fi
exec node "$(dirname "$(readlink -f "$0")")/host/main.js" "$@"
`,
);
chmodSync(launcher, 0o755);
