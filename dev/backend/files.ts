import type { FileCalls } from '../../contract/endpoints/files.ts';
import type { BackendRecord } from '../../contract/index.ts';
import { delay } from '../../ui/src/app/clock.ts';
import { activeUsers, type Colleague, colleagues, manyColleagues, roster } from './colleagues.ts';
import type { Routes, Scene } from './feature.ts';
import { Refusal, type World } from './world.ts';

const GB = 1024 ** 3;
const OWN_NAME = 'Ana Ruiz';
/** In bytes per second. */
const SPEED = 12 * 1024 ** 2;
/** Limits for the duration, so that there is always something to see. */
const SHORTEST_MS = 6000;
const LONGEST_MS = 40_000;
/** How long the listener waits for an answer. */
const PATIENCE_MS = 120_000;

export const stored = () => ({ colleagues: colleagues(), drive: { allocated: 100 * GB, used: 5 * GB } });

interface Transfer {
  colleague: Colleague;
  /** The question that the user was asked. */
  question?: string;
  /** Missing while the other side has not accepted the file. */
  isCarried?: true;
  /** Cancels the transfer. */
  end: () => void;
}
/** At most one file is sent and one received at a time. */
export const running = (): { outgoing: Transfer | null; incoming: Transfer | null } => ({
  outgoing: null,
  incoming: null,
});

export const scenes = {
  busy: {
    store: () => ({
      files: {
        colleagues: [...colleagues(), ...manyColleagues(5000)],
        drive: { allocated: 150 * GB, used: 149.96 * GB },
      },
    }),
  },
} satisfies Record<string, Scene>;

export const routes: Routes<FileCalls> = {
  async 'GET /get_vpn_active_users'(world) {
    await delay(300, world.clock);
    const own = { commonname: ownDevice(world), group: 'Engineering', ip: '10.20.0.14' };
    return activeUsers(world.store.files.colleagues, [OWN_NAME, own]);
  },
  'GET /get_drive_details'({ store }) {
    const { allocated, used } = store.files.drive;
    return { allocated_bytes: allocated, used_bytes: used, available_bytes: allocated - used };
  },
  'GET /get_dns_translations': ({ companyServer }) => ({ url: companyServer }),

  async 'POST /upload_file'({ store, clock }, { form }) {
    const { drive } = store.files;
    const size = Number(form.file_size);
    await delay(2500, clock);
    if (size > drive.allocated - drive.used) throw new Refusal(507, 'The company drive is full.');
    drive.used += size;
    return { message: '' };
  },

  async 'POST /upload_file_via_qkd'(world, { form }) {
    await delay(400, world.clock);
    const { files, tunnel } = world.running;
    if (!tunnel.session) throw new Refusal(503, 'The company network cannot be reached.');
    if (files.outgoing) throw new Refusal(409, 'Another file is still on its way out.');
    const colleague = world.store.files.colleagues.find(({ device }) => device === form.receiver);
    if (!colleague) throw new Refusal(404, 'There is no such device.');
    send(world, colleague, fileName(form.file_path), Number(form.file_size));
    return { message: 'Waiting response', status: 'waiting' };
  },
  async 'GET /abort_sender'(world) {
    await delay(500, world.clock);
    if (!stop(world, 'outgoing')) throw new Refusal(409, 'There is no request to take back.');
  },
  async 'GET /stop_sender'(world) {
    await delay(500, world.clock);
    if (!stop(world, 'outgoing')) throw new Refusal(409, 'No file is on its way out.');
  },
  async 'GET /restart_listener'(world) {
    await delay(500, world.clock);
    if (stop(world, 'incoming')) tell(world, 'listener', 'ERROR:TRANSFER_FAILED:the listener was restarted');
  },
};

export const control = (world: World) => ({
  /** A colleague offers a file. */
  offer: (name: string, file = 'Quarterly figures.xlsx', size = 48_234_496) =>
    offer(world, named(world, name), file, size),
  /** The sending colleague cancels the transfer, or withdraws the question. */
  withdraw: () => {
    const { incoming } = world.running.files;
    if (stop(world, 'incoming')) {
      tell(world, 'listener', `ABORTED_BY_SENDER:${incoming?.colleague.device}`, incoming?.question);
    }
  },
  change: (name: string, changes: Partial<Colleague>) => {
    Object.assign(named(world, name), changes);
    tellRoster(world);
  },
});

/** Pushes the list of colleagues, after connecting and whenever somebody comes or goes. */
export function tellRoster(world: World): void {
  world.push('vxrnetworksvpnstatus', { users_update: roster(world.store.files.colleagues) });
}

/** Ends all transfers, because the tunnel is down. An offer without an answer remains. */
export function endTransfers(world: World): void {
  const { outgoing } = world.running.files;
  const receiver = outgoing?.colleague.device;
  if (outgoing?.isCarried && stop(world, 'outgoing')) {
    tell(world, 'sender', `ERROR:${receiver}_CONNECTION_LOST:FROM ${receiver}`);
  }
  if (stop(world, 'incoming')) tell(world, 'listener', 'ERROR:TRANSFER_FAILED:the connection was lost');
}

const ownDevice = ({ store: { profiles } }: World): string =>
  profiles.all.find(({ profile }) => profile === profiles.selected)?.commonname ?? '';
const fileName = (path: string): string => path.split('/').at(-1) ?? '';

function named({ store }: World, name: string): Colleague {
  const found = store.files.colleagues.find((colleague) => colleague.name === name);
  if (!found) throw new Error(`Nobody is called ${name}.`);
  return found;
}

function tell(world: World, role: 'sender' | 'listener', text: string, question?: string): void {
  world.push('vxrnetworksvpnstatus', {
    send_qkd_answer: text,
    qkd_role: role,
    ...(question && { qkd_prompt: question }),
  });
}

/** Returns false when there was no transfer. */
function stop({ running: { files } }: World, way: 'outgoing' | 'incoming'): boolean {
  const transfer = files[way];
  files[way] = null;
  transfer?.end();
  return transfer !== null;
}

function send(world: World, colleague: Colleague, file: string, size: number): void {
  const { clock, running } = world;
  const { manner, device } = colleague;
  const end = (text: string) => {
    running.files.outgoing = null;
    tell(world, 'sender', text);
  };
  const answer = () => {
    // The answer arrives when there is a tunnel again.
    if (!running.tunnel.session) return waitForAnswer(1000);
    if (manner === 'declines') return end(`Transfer denied by ${device}`);
    if (manner === 'ignores') return end(`ERROR:${device}_NO_ANSWER:FROM ${device}`);
    if (manner === 'unreachable') return end(`ERROR:ERROR:${device}_UNREACHABLE:FROM ${device}`);
    tell(world, 'sender', `SENDING:${file}`);
    const breaksOff = manner === 'breaks' || manner === 'stops';
    running.files.outgoing = {
      colleague,
      isCarried: true,
      end: carry(world, 'sender', size, breaksOff ? 0.5 : 1, () => {
        if (manner === 'breaks') return end(`ERROR:${device}_CONNECTION_LOST:FROM ${device}`);
        if (manner === 'stops') return end(`ABORTED_BY_RECEIVER:${device}`);
        end(`Finished sending ${file}`);
        if (manner === 'returns') clock.after(4000, () => offer(world, colleague, `Re ${file}`, size));
      }),
    };
  };
  const waitForAnswer = (milliseconds: number) => {
    running.files.outgoing = { colleague, end: clock.after(milliseconds, answer) };
  };
  waitForAnswer(manner === 'ignores' ? PATIENCE_MS : manner === 'unreachable' ? 100 : 4000);
}

/** Simulates the transfer of a file and pushes its progress. */
function carry(world: World, role: 'sender' | 'receiver', size: number, share: number, done: () => void): () => void {
  const { clock } = world;
  const begun = clock.elapsed();
  const duration = Math.min(LONGEST_MS, Math.max(SHORTEST_MS, (size / SPEED) * 1000));
  let stopNext = () => {};
  const step = () => {
    const passed = Math.min(1, (clock.elapsed() - begun) / duration);
    const speed = (size / duration) * 1000;
    const eta = ((1 - passed) * duration) / 1000;
    const progress = { role, current: Math.round(size * passed), total: size, speed, eta };
    world.push('send_qkd_message', { qkd_progress: progress });
    if (passed >= share) done();
    else stopNext = clock.after(200, step);
  };
  step();
  return () => stopNext();
}

function offer(world: World, colleague: Colleague, file: string, size: number): void {
  const { clock, running } = world;
  const question = `From: ${colleague.device}, File: ${file}, Size: ${size}`;
  if (running.files.incoming || !running.tunnel.session) return;
  const hear = ({ decision, save_path: folder }: BackendRecord) => {
    stopWaiting();
    running.files.incoming = null;
    if (decision !== 'Y') return;
    const end = carry(world, 'receiver', size, 1, () => {
      running.files.incoming = null;
      tell(world, 'listener', `File saved to: ${folder}/${file}`, question);
    });
    running.files.incoming = { colleague, question, end };
  };
  const takeBack = world.ask({ qkd_receive: question }, hear);
  const end = () => {
    stopWaiting();
    takeBack();
  };
  const stopWaiting = clock.after(PATIENCE_MS, () => stop(world, 'incoming'));
  running.files.incoming = { colleague, question, end };
}
