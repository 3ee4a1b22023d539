import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { endProcess } from './endProcess.ts';

/** A desktop without a monitor: a virtual screen, a window manager and a message bus. */
export interface VirtualDesktop {
  /** The environment variables of this process, changed to use the virtual desktop. */
  env: NodeJS.ProcessEnv;
  /** Saves a screenshot of the whole screen. */
  screenshot(file: string): Promise<void>;
  close(): Promise<void>;
}

/** A bus without the installed services, so that every run finds the same desktop. */
const BUS_CONFIG = `<!DOCTYPE busconfig PUBLIC "-//freedesktop//DTD D-Bus Bus Configuration 1.0//EN"
 "http://www.freedesktop.org/standards/dbus/1.0/busconfig.dtd">
<busconfig>
  <type>session</type>
  <listen>unix:tmpdir=/tmp</listen>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>`;

/** The first line keeps i3 from converting the file, and the second one from printing an error. */
const I3_CONFIG = '# i3 config file (v4)\nfont fixed\n';

export type WindowManager = 'openbox' | 'i3' | 'xfwm4';

export async function startVirtualDesktop({
  width = 1600,
  height = 1000,
  windowManager = 'openbox' as WindowManager,
} = {}): Promise<VirtualDesktop> {
  const dir = mkdtempSync(join(tmpdir(), 'virtual-desktop-'));
  const running: ChildProcess[] = [];

  /** Starts a program that ends with this process, and waits for the line that says it is ready. */
  const start = async (program: string, args: string[], env: NodeJS.ProcessEnv, readyOn: 1 | 3 = 1) => {
    const child = spawn('setpriv', ['--pdeathsig', 'TERM', program, ...args], {
      env,
      stdio: ['ignore', 'pipe', 'ignore', 'pipe'],
    });
    running.push(child);
    return firstLine(child, child.stdio[readyOn] as Readable, program);
  };

  const close = async () => {
    for (const child of running.reverse()) await endProcess(child);
  };

  try {
    const busConfig = join(dir, 'bus.conf');
    writeFileSync(busConfig, BUS_CONFIG);
    const i3Config = join(dir, 'i3.conf');
    writeFileSync(i3Config, I3_CONFIG);
    const screen = `${width}x${height}x24`;
    // A server that ends removes the socket of its number, which may by then belong to one that has just started.
    const number = `:${randomInt(100, 50_000)}`;
    const [display, bus] = await Promise.all([
      start(
        'Xvfb',
        [number, '-displayfd', '3', '-screen', '0', screen, '-nolisten', 'tcp', '-noreset'],
        process.env,
        3,
      ),
      start('dbus-daemon', [`--config-file=${busConfig}`, '--nofork', '--print-address'], process.env),
    ]);
    const env: NodeJS.ProcessEnv = {
      ...process.env,
      DISPLAY: `:${display}`,
      DBUS_SESSION_BUS_ADDRESS: bus,
      DBUS_SYSTEM_BUS_ADDRESS: bus,
      XDG_SESSION_TYPE: 'x11',
      // Programs decode file names according to it.
      LC_ALL: 'C.UTF-8',
    };
    delete env.WAYLAND_DISPLAY;
    delete env.XAUTHORITY;
    const options = { openbox: ['--sm-disable'], i3: ['-c', i3Config], xfwm4: ['--sm-client-disable'] };
    await Promise.race([
      // It prints nothing when it is ready, but fails if it is not installed.
      start(windowManager, options[windowManager], env),
      start('sh', ['-c', 'until xprop -root _NET_SUPPORTED | grep ATOM; do sleep 0.05; done'], env),
    ]);

    return {
      env,
      screenshot: async (file) => {
        await promisify(execFile)('import', ['-window', 'root', file], { env });
      },
      close,
    };
  } catch (error) {
    await close();
    throw error;
  } finally {
    // The bus has already read its configuration.
    rmSync(dir, { recursive: true, force: true });
  }
}

function firstLine(child: ChildProcess, output: Readable, program: string): Promise<string> {
  return new Promise((resolve, reject) => {
    createInterface(output).once('line', resolve);
    child.once('error', reject);
    child.once('exit', () => reject(new Error(`${program} did not start. Is it installed?`)));
  });
}
