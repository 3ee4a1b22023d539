import { notify } from './notifications.ts';
import { ENROLMENT_QR } from './pictures.ts';
import { findProfile, profileStem } from './profiles.ts';
import { TUNNEL_COURSES, type TunnelCourse, type TunnelMoment } from './tunnelCourses.ts';
import { type Call, identityOf, localStamp, picture, type Tunnel, textOf, type World } from './world.ts';

export const idleTunnel = (): Tunnel => ({
  profile: '',
  record: { connection: 'DISCONNECTED' },
  session: null,
  logs: {},
  timers: [],
});

/** Any six digits connect a profile that wants a code, except 000000. */
export function connect(world: World, call: Call) {
  const profile = findProfile(world, call);
  if (profile.scanFirst) {
    profile.scanFirst = false;
    return picture(ENROLMENT_QR);
  }
  if (profile.mfa && !/^\d{6}$/.test(textOf(call.json.mfa))) return { error: 'This profile needs an MFA code.' };
  stop(world);
  world.tunnel.profile = profile.profile;
  runCourse(world, call.json.mfa === '000000' ? 'wrongCode' : (world.nextConnects.shift() ?? 'connects'));
  return { status: 'started' };
}

export function disconnect(world: World) {
  const wasIdle = world.tunnel.record.connection === 'DISCONNECTED';
  stop(world);
  if (!wasIdle) {
    writeLog(world, 'SIGTERM received, process exiting');
    world.push('vxrnetworksvpnstatus', { checkvpnstatus: 'disconnected' });
  }
  return { status: 'disconnected' };
}

export function runCourse(world: World, course: TunnelCourse): void {
  const { timers } = world.tunnel;
  for (const cancel of timers.splice(0)) cancel();
  for (const moment of typeof course === 'string' ? TUNNEL_COURSES[course] : course) {
    if (moment.at === 0) reach(world, moment);
    else timers.push(world.clock.after(moment.at, () => reach(world, moment)));
  }
}

function reach(world: World, { record, push, log, notice }: TunnelMoment): void {
  const { tunnel, clock } = world;
  Object.assign(tunnel.record, record);
  const { connection } = tunnel.record;
  if (connection === 'CONNECTED' && !tunnel.session) {
    tunnel.session = { since: clock.now(), uploaded: 0, downloaded: 0 };
    carryTraffic(world);
  }
  if (connection !== 'CONNECTED' && connection !== 'CONNECTING') tunnel.session = null;
  if (log) writeLog(world, log);
  if (push) world.push('vxrnetworksvpnstatus', push);
  if (notice) notify(world, ...notice);
}

function stop({ tunnel }: World): void {
  for (const cancel of tunnel.timers.splice(0)) cancel();
  tunnel.record = { connection: 'DISCONNECTED' };
  tunnel.session = null;
}

/** Once a second while the tunnel is up: up to two megabytes, in slow waves. */
function carryTraffic(world: World): void {
  const { tunnel, clock } = world;
  const { session } = tunnel;
  const tick = () => {
    if (!session || tunnel.session !== session) return;
    const seconds = (clock.now() - session.since) / 1000;
    session.uploaded += Math.round(60_000 + 45_000 * Math.sin(seconds / 3));
    session.downloaded += Math.round(900_000 + 700_000 * Math.sin(seconds / 7) + 150_000 * Math.sin(seconds * 2));
    world.push('vxrnetworksvpnstatus', {
      vpn_traffic: { total_upload: session.uploaded, total_download: session.downloaded, ts: clock.now() },
    });
    if (Math.round(seconds) % 15 === 0) writeLog(world, 'MANAGEMENT: tunnel is alive');
    clock.after(1000, tick);
  };
  clock.after(1000, tick);
}

function writeLog(world: World, line: string): void {
  const { tunnel, clock, store } = world;
  const profile = store.profiles.find((one) => one.profile === tunnel.profile);
  if (!profile) return;
  const lines = [...(tunnel.logs[profile.profile] ?? []), `${localStamp(clock.now())} ${line}`].slice(-200);
  tunnel.logs[profile.profile] = lines;
  world.push('vxrnetworksvpnstatus', {
    type: 'live_logs',
    context_key: [...Object.values(identityOf(profile)), profile.profile].join('|'),
    profile: profile.profile,
    lines,
    line_count: lines.length,
    log_available: true,
    ts: clock.now(),
  });
}

// ---- What the pages ask about it ----

export function connectionLogs({ store, tunnel }: World) {
  return store.profiles.map((profile) => ({
    ...identityOf(profile),
    user: profileStem(profile.profile),
    ...(profile.profile === tunnel.profile ? tunnel.record : { connection: 'DISCONNECTED' }),
  }));
}

export function connectionData(world: World, call: Call) {
  const profile = findProfile(world, call);
  const { session } = world.tunnel;
  if (!session || world.tunnel.profile !== profile.profile) return { error: 'This profile is not connected.' };
  const seconds = Math.floor((world.clock.now() - session.since) / 1000);
  const duration = `${Math.floor(seconds / 86_400)}d ${Math.floor(seconds / 3600) % 24}h ${Math.floor(seconds / 60) % 60}m ${seconds % 60}s`;
  return {
    'Connection Name': profile.name,
    'Session Duration': duration,
    'Total bytes Out': session.uploaded,
    'Total bytes in': session.downloaded,
    'Local IP': '10.20.0.14',
    'Server public IP': profile.server,
    'DNS Servers': '10.20.0.1',
    Port: '1194',
    'NetBIOS over Tcpip': 'False',
    TLS: '1.3',
    'Quantum Safe': 'True',
    Protocol: 'OpenVPN (UDP)',
    'Encryption Algorithm': 'AES-256-GCM',
    'Integrity Algorithm': 'SHA-384',
    KEM: 'X25519MLKEM768',
  };
}

export function liveLogs(world: World, call: Call) {
  const { profile } = findProfile(world, call);
  const lines = world.tunnel.logs[profile];
  return { profile, lines: lines ?? [], log_available: Boolean(lines), error: '' };
}
