/**
 * The one owner of the VPN connection in the pages.
 *
 * The user's commands, the backend's pushes and the polls of its logs arrive in any order. Three rules
 * keep them apart: every command has a number, and what an older one brings changes nothing; all that is
 * known stands in one state, from which timers, polls and the pages' view follow; and what the backend
 * says while a command is still on its way to it is about the connection before.
 */
import type { EndpointResponse, VpnStatusEvent } from '../../../../contract/index.ts';
import { type Clock, delay, within } from '../clock.ts';
import type { PageLog } from '../pageLog.ts';
import { errorText } from '../requests.ts';
import type { KeyValueStorage } from '../storage.ts';
import { createStore, endAll, type Store } from '../store.ts';
import { type ConnectAssist, IDLE_CONNECT_ASSIST, loadConnectQr, mfaFailureText } from './connectAssist.ts';
import { buildConnectionContext, type ConnectionContext, findMatchingConnectionLog } from './connectionContext.ts';
import { isFailureLabel, normalizeStatusLabel, statusToneOf, type TunnelStatus } from './connectionStatus.ts';
import {
  advanceConnectStage,
  failConnectProgress,
  firstAttempt,
  GENERIC_CONNECT_FAILURE,
  IDLE_CONNECT_PROGRESS,
  isFollowing,
  isRetryableConnectError,
  leaveConnectProgress,
  mayRetry,
  nextAttempt,
  progressTimeout,
  reachConnected,
  rearmStage,
} from './connectProgress.ts';
import { DetailsFeed } from './detailsFeed.ts';
import { MFA_CODE_LENGTH } from './mfaCode.ts';
import type { ConnectProgress, NetworkRuntime, NetworkState, RuntimeStartup } from './networkRuntime.ts';
import { toFiniteNumber } from './rates.ts';
import { Repeater, type Rhythm } from './repeater.ts';
import { DISCONNECTED, isSameState, type RuntimeState, shownState } from './runtimeState.ts';
import { SessionMeter } from './sessionMeter.ts';
import type { ConnectionLogRecord } from './startupSelection.ts';
import {
  advanceStatusPollTracker,
  CONFIRMED_POLLS,
  isWrongMfaOutcome,
  readPolledStatus,
  readVpnStatusEvent,
  shouldAdoptPolledStatus,
  UNCONFIRMED_POLLS,
} from './statusRules.ts';
import {
  buildVpnCommand,
  connectReplyError,
  fetchConnectionLogs,
  forceDisconnect,
  isQrImageReply,
  sendVpnCommand,
} from './vpnRequests.ts';

/** A second click so soon after the first is part of it. */
const CLICK_LOCK_MS = 700;
/** Words of a connection that the user has just ended are late, not new. */
const STALE_PUSHES_MS = 1200;
const STALE_POLLS_MS = 2000;
const ABORTED_MFA_NOTICES_MS = 8000;
const RETRY_WAIT_MS = 500;
/** What is known of the profile is good enough to connect with, should the backend take longer. */
const RELOAD_PATIENCE_MS = 5000;

const CONNECTING_POLL_MS = 1500;
const CONNECTED_POLL_MS = 4000;
const IDLE_POLL_MS = 15_000;

/** The bar before the connect has been sent. */
const STARTING: ConnectProgress = { ...firstAttempt(), stage: 'requested' };
const INCOMPLETE_PROFILE = 'Selected profile is missing required connection data.';

interface RuntimeEnvironment {
  clock: Clock;
  storage: KeyValueStorage;
  log: PageLog;
  isVisible(): boolean;
  subscribeToVisibility(listener: () => void): () => void;
}

export interface RuntimeInputs {
  startup: RuntimeStartup;
  /** Of the selected account; empty without one. */
  accountId: string;
  /** An account is selected, and the start-up has not failed and is not another account's. */
  enabled: boolean;
  activePage: string;
  /** Loads the start-up data anew, behind the pages. */
  reloadStartup: () => Promise<RuntimeStartup>;
  /** Settles once the backend has heard of the gateway that was chosen last. */
  gatewayChosen: () => Promise<void>;
}

export class ConnectionController implements NetworkRuntime {
  readonly getState = () => this.#shown.getState();
  readonly subscribe = (listener: () => void) => this.#shown.subscribe(listener);
  readonly live: NetworkRuntime['live'];

  /** What the pages see of the state. */
  #shown: Store<NetworkState>;

  #env: RuntimeEnvironment;
  #inputs: RuntimeInputs;
  #context: ConnectionContext;
  #state = DISCONNECTED;

  /** The number of the latest command. */
  #command = 0;
  /** The last command that ended a connection or gave up a connect. */
  #lastEnd = 0;
  #lockedUntil = 0;
  /** When the user last ended the connection; 0 once the backend has followed. */
  #endedAt = 0;
  /** The connect under way was sent with a code. */
  #withCode = false;
  /** Between a failed attempt and the next, the backend only speaks of the failed one. */
  #retrying = false;
  #disconnecting: Promise<void> = Promise.resolve();
  /** The last that was heard of the tunnel is its end. */
  #endHeard = false;

  #meter: SessionMeter;
  #polls = CONFIRMED_POLLS;
  /** The poll in flight; another object, or none, makes its answer stale. */
  #poll: object | null = null;
  #pollFailure = '';
  #routeFallbacks: number | null = null;

  #statusPolls: Repeater;
  #details: DetailsFeed;
  #timedProgress = IDLE_CONNECT_PROGRESS;
  #stopProgressTimer = () => {};

  constructor(env: RuntimeEnvironment, startup: RuntimeStartup) {
    this.#env = env;
    this.#inputs = {
      startup,
      accountId: '',
      enabled: false,
      activePage: '',
      reloadStartup: async () => startup,
      gatewayChosen: async () => {},
    };
    this.#context = contextOf(startup);
    this.#meter = new SessionMeter(env.clock, env.storage, env.isVisible);
    this.#statusPolls = new Repeater(env.clock);
    this.#details = new DetailsFeed(env.clock, env.log, (news) => {
      if (news.connectionData) this.#meter.adopt(news.connectionData);
      this.#change(news);
    });
    this.live = this.#meter.live;
    this.#shown = createStore(this.#buildShown());
  }

  /** Listens to the backend until the function that it returns is called; what it works with comes by `update`. */
  start(): () => void {
    const { desktopBridge } = globalThis;
    const stops = [
      desktopBridge?.on?.('vpn-status', (event) => this.#onPush(event)),
      desktopBridge?.on?.('vpn-traffic', (event) => this.#meter.count(event, this.#state.label === 'CONNECTED')),
      desktopBridge?.on?.('backend-crashed', () => this.#trustPolls()),
      desktopBridge?.on?.('system-resumed', () => {
        this.#trustPolls();
        void this.#pollStatus({ withDetails: true });
      }),
      this.#env.subscribeToVisibility(() => this.#onVisibility()),
    ];
    this.#settle();
    return () => {
      endAll(stops)();
      this.#supersede();
      this.#meter.pause();
      this.#statusPolls.follow(null);
      this.#details.follow(null);
      this.#stopProgressTimer();
    };
  }

  update(inputs: RuntimeInputs): void {
    const before = this.#inputs;
    this.#inputs = inputs;
    // The tunnel of the account before would stay up unseen.
    if (before.accountId && inputs.accountId && inputs.accountId !== before.accountId) {
      const { label, actionPending, progress } = this.#state;
      const knowsNone = !actionPending && !isFollowing(progress) && statusToneOf(label) === 'disconnected';
      if (knowsNone) this.#disconnecting = this.#endUnheardOf(this.#context);
      else this.#letGo();
    }
    if (inputs.startup !== before.startup) this.#adoptContext(contextOf(inputs.startup));
    const { status } = inputs.startup.bootstrap.connection;
    if (!inputs.enabled) {
      if (before.enabled) this.#disable();
    } else if (!before.enabled || status !== before.startup.bootstrap.connection.status) {
      this.#onStartupStatus(normalizeStatusLabel(status));
      // While no account could be read, a tunnel may have stayed up that the start-up data does not know of.
      if (!before.enabled) void this.#pollStatus({ onlyConnected: true });
    }
    this.#assist(this.#state.assist);
  }

  // ---- What the user asks for ----

  toggleConnection = async (): Promise<void> => {
    const { label, actionPending } = this.#state;
    const { log, clock } = this.#env;
    if (!this.#inputs.enabled) return log('Ignoring toggle because network runtime is disabled');
    if (clock.now() < this.#lockedUntil || (actionPending && label !== 'CONNECTING')) {
      return log('Ignoring toggle because command is locked/in-flight');
    }
    if (!this.#context.hasIdentity) return this.#change({ lastError: 'No profile is selected.' });
    if (label === 'DISCONNECTING') return this.#change({ lastError: 'Disconnecting, please wait.' });
    log('Toggle requested', { label });
    return statusToneOf(label) === 'disconnected' ? this.#connect() : this.#disconnect();
  };

  submitMfa = async (typed: string): Promise<void> => {
    const { assist, actionPending } = this.#state;
    const context = assist.context ?? this.#context;
    if (!this.#inputs.enabled || !context.commandBasePayload) return;
    const code = typed.replace(/\s/g, '');
    if (code.length !== MFA_CODE_LENGTH) return this.#promptMfa(context, 'Enter the 6-digit MFA code.');
    if (actionPending || assist.phase === 'submitting-mfa') return;
    const command = this.#begin(STARTING);
    this.#assist({ ...IDLE_CONNECT_ASSIST, phase: 'submitting-mfa', context });
    await this.#sendConnect(command, context, firstAttempt(), code);
  };

  clearMfaError = (): void => this.#assist({ ...this.#state.assist, mfaError: '' });

  clearConnectAssist = (): void => this.#assist(IDLE_CONNECT_ASSIST);

  dismissConnectQr = (): void => {
    const context = this.#state.assist.context ?? this.#context;
    if (context.hasMfa) this.#promptMfa(context);
    else this.clearConnectAssist();
  };

  refreshConnectionData = (): Promise<void> => this.#details.refresh();

  // ---- Connecting ----

  async #connect(): Promise<void> {
    // The bar answers the click at once. A profile that wants a code first shows that instead.
    const command = this.#begin(this.#context.hasMfa ? IDLE_CONNECT_PROGRESS : STARTING);
    if (!this.#context.commandBasePayload) return this.#connectFailed(INCOMPLETE_PROFILE, { mayTryAgain: false });
    this.#assist({ ...IDLE_CONNECT_ASSIST, phase: 'preparing-refresh' });
    const context = await this.#reloadContext();
    if (command !== this.#command) return;
    if (context.hasMfa) {
      this.#change({ actionPending: false, progress: leaveConnectProgress(this.#state.progress) });
      return this.#promptMfa(context);
    }
    this.clearConnectAssist();
    await this.#sendConnect(command, context, firstAttempt());
  }

  /** The profile may have changed since the page loaded. */
  async #reloadContext(): Promise<ConnectionContext> {
    try {
      const startup = await within(RELOAD_PATIENCE_MS, this.#inputs.reloadStartup(), null, this.#env.clock);
      if (startup) this.#adoptContext(contextOf(startup));
    } catch (error) {
      this.#env.log('In-place startup refresh before connect failed', { error: errorText(error) }, 'warn');
    }
    return this.#context;
  }

  async #sendConnect(command: number, context: ConnectionContext, progress: ConnectProgress, code = ''): Promise<void> {
    const base = context.commandBasePayload;
    if (!base) return this.#connectFailed(INCOMPLETE_PROFILE, { mayTryAgain: false });
    const { log } = this.#env;
    this.#withCode = code !== '';
    // A disconnect that is still under way would take the new tunnel down as well, and a gateway come too late.
    await Promise.all([this.#disconnecting, this.#inputs.gatewayChosen()]);
    if (command !== this.#command) return;
    this.#endedAt = 0;
    this.#show('CONNECTING', {
      progress,
      lastError: '',
      actionPending: true,
      abortedMfaNotificationSuppressUntil: 0,
    });
    log('Starting connect request', { profile: base.profile, commonname: base.commonname, withCode: this.#withCode });

    let reply: EndpointResponse | null = null;
    let failure: string;
    try {
      reply = await sendVpnCommand(buildVpnCommand(base, code));
      failure = connectReplyError(reply, 'Failed to start connection.');
    } catch (error) {
      failure = errorText(error) || (code ? 'Failed to connect with MFA.' : 'Failed to change VPN state.');
    }
    log('Connect request resolved', { status: reply?.status, ok: reply?.ok, failure });
    if (command !== this.#command) {
      // A disconnect that overtook the connect has ended nothing.
      if (!failure && this.#command === this.#lastEnd) void this.#cancel('Cancel of a late connect failed');
      return;
    }
    if (failure) return this.#connectFailed(failure);
    if (reply && isQrImageReply(reply)) return this.#showConnectQr(command);
    // A poll still under way was asked before the backend took the connect: it may tell of the last attempt.
    this.#poll = null;
    this.#change({ actionPending: false });
  }

  /** The backend wants the profile's enrolment code scanned before it connects. */
  async #showConnectQr(command: number) {
    this.#show('DISCONNECTED', { progress: leaveConnectProgress(this.#state.progress) });
    const context = await this.#reloadContext();
    if (command !== this.#command) return;
    const loading: ConnectAssist = { ...IDLE_CONNECT_ASSIST, phase: 'loading-qr', context };
    this.#change({ actionPending: false });
    this.#assist(loading);
    const shown = await loadConnectQr(context);
    // The dialog may have been closed meanwhile.
    if (this.#state.assist === loading) this.#assist({ ...shown, context });
  }

  #promptMfa(context: ConnectionContext, mfaError = '') {
    this.#assist({ ...IDLE_CONNECT_ASSIST, phase: 'awaiting-mfa', context, mfaError });
  }

  // ---- Failing, retrying and ending ----

  #connectFailed(reason: string, { label = 'DISCONNECTED' as TunnelStatus, mayTryAgain = true } = {}) {
    const { progress, assist } = this.#state;
    const again = mayTryAgain && !this.#withCode && isFollowing(progress) && mayRetry(progress);
    if (again && isRetryableConnectError(label, reason)) return void this.#retry(reason);

    this.#env.log('Connect failed', { reason, attempt: progress.attempt }, 'warn');
    this.#supersede();
    if (!this.#withCode) {
      return this.#show(label, { lastError: reason, progress: failConnectProgress(progress, reason) });
    }
    // Another attempt needs another code: the prompt takes the bar's place, with the reason.
    this.#show(label, { lastError: reason, progress: leaveConnectProgress(progress) });
    this.#promptMfa(assist.context ?? this.#context, reason);
  }

  async #retry(reason: string): Promise<void> {
    const { log, clock } = this.#env;
    const command = this.#supersede();
    const progress = nextAttempt(this.#state.progress, reason);
    log('Connect failed, cancelling and retrying', { reason, attempt: progress.attempt }, 'warn');
    this.#retrying = true;
    this.#show('CONNECTING', { progress, lastError: '' });
    await this.#cancel('Cancel before retry failed');
    await delay(RETRY_WAIT_MS, clock);
    if (command !== this.#command) return;
    this.#retrying = false;
    await this.#sendConnect(command, this.#context, rearmStage(progress));
  }

  /** A stage took too long. */
  #abandon(reason: string) {
    this.#connectFailed(reason, { mayTryAgain: false });
    this.#lastEnd = this.#command;
    void this.#cancel('Cancel after abandoning failed');
  }

  /** Ends the tunnel, or the connect under way. The page shows it at once; a failure takes it back. */
  async #disconnect(): Promise<void> {
    const { label, assist, progress } = this.#state;
    const now = this.#env.clock.now();
    const command = this.#supersede();
    this.#lastEnd = command;
    const askedForCode = this.#withCode && label === 'CONNECTING';
    this.#endedAt = now;
    this.#show('DISCONNECTED', {
      lastError: '',
      progress: leaveConnectProgress(progress),
      successNotificationSuppressUntil: now + STALE_PUSHES_MS,
      ...((askedForCode || assist.phase === 'awaiting-mfa') && {
        abortedMfaNotificationSuppressUntil: now + ABORTED_MFA_NOTICES_MS,
      }),
    });
    this.clearConnectAssist();
    try {
      await this.#forceDisconnect();
      if (command === this.#command) this.#show('DISCONNECTED', { lastError: '' });
    } catch (error) {
      if (command !== this.#command) return;
      this.#endedAt = 0;
      const lastError = errorText(error) || 'Failed to change VPN state.';
      this.#show(label === 'CONNECTED' ? label : 'DISCONNECTED', { lastError });
    }
  }

  /** Ends what the backend may still be trying. The page has moved on: a failure is only logged. */
  async #cancel(failure: string): Promise<void> {
    await this.#forceDisconnect().catch((error) => this.#env.log(failure, { error: errorText(error) }, 'warn'));
  }

  #forceDisconnect(): Promise<void> {
    const request = forceDisconnect();
    this.#disconnecting = request.catch(() => {});
    return request;
  }

  #begin(progress: ConnectProgress): number {
    const command = this.#supersede();
    this.#withCode = false;
    this.#lockedUntil = this.#env.clock.now() + CLICK_LOCK_MS;
    this.#change({ actionPending: true, lastError: '', progress });
    return command;
  }

  /** Whatever is still under way belongs to the past from now on. */
  #supersede(): number {
    this.#command += 1;
    this.#poll = null;
    this.#retrying = false;
    this.#change({ actionPending: false });
    return this.#command;
  }

  /** Ends also at the backend what nobody here would see any more. */
  #letGo() {
    this.#lastEnd = this.#supersede();
    this.#show('DISCONNECTED', { progress: leaveConnectProgress(this.#state.progress) });
    void this.#cancel('Cancel of a connection that was left behind failed');
  }

  /** The backend may have begun a tunnel by itself, and its push have been lost. */
  async #endUnheardOf(context: ConnectionContext): Promise<void> {
    const logs = await fetchConnectionLogs().catch(() => []);
    const { label } = readPolledStatus(findMatchingConnectionLog(logs, context));
    if (statusToneOf(label) !== 'disconnected') await this.#cancel('Cancel of an unheard-of connection failed');
  }

  #disable() {
    if (isFollowing(this.#state.progress)) this.#letGo();
    this.#lastEnd = this.#supersede();
    this.#endedAt = 0;
    this.#show('DISCONNECTED', { lastError: '', progress: IDLE_CONNECT_PROGRESS, successNotificationSuppressUntil: 0 });
    this.clearConnectAssist();
  }

  // ---- What the backend says ----

  /** The start-up data was read a moment ago: it never undoes what has happened since. */
  #onStartupStatus(label: TunnelStatus) {
    const { progress } = this.#state;
    const connected = this.#state.label === 'CONNECTED';
    // It may have been read before the end: the backend knows.
    if (this.#endHeard && statusToneOf(label) !== 'disconnected') return void this.#pollStatus();
    if (connected && label === 'CONNECTING') return this.#change({ reconnecting: true });
    if (connected && !this.#polls.confirmed) return;
    if (isFollowing(progress) && (label !== 'CONNECTED' || progress !== STARTING)) return;
    if (this.#justEnded(STALE_POLLS_MS)) return;
    if (label === 'CONNECTED') this.#connected();
    else this.#show(label);
  }

  #onPush(event: VpnStatusEvent) {
    const status = readVpnStatusEvent(event);
    if (!status || this.#retrying) return;
    const { label, reason } = status;
    const { log } = this.#env;
    log('Received realtime vpn-status event', { label, reason });
    const down = statusToneOf(label) === 'disconnected';
    if (this.#justEnded(STALE_PUSHES_MS) && (!down || label === 'DISCONNECTING')) {
      return log('Ignoring realtime vpn-status because disconnect suppression is active');
    }
    // A poll still under way was asked before.
    this.#poll = null;
    this.#endHeard = down;
    if (label === 'CONNECTED') {
      this.#connected();
      this.#polls = UNCONFIRMED_POLLS;
      return;
    }
    if (!down) return this.#show(label);

    this.#endedAt = 0;
    if (reason || isFailureLabel(label) || this.#awaitsVerdictOnCode()) return this.#tunnelFailed(label, reason);
    if (label === 'DISCONNECTING' && statusToneOf(this.#state.label) !== 'disconnected') {
      this.#supersede();
      return this.#show('DISCONNECTED', { progress: leaveConnectProgress(this.#state.progress) });
    }
    if (label !== this.#state.label) this.#show(label);
  }

  async #pollStatus({ onlyConnected = false, withDetails = false } = {}): Promise<void> {
    const busy = this.#poll || this.#retrying || this.#justEnded(STALE_POLLS_MS);
    if (busy || !this.#inputs.enabled || !this.#context.hasIdentity) return;
    const poll = {};
    this.#poll = poll;
    let logs: ConnectionLogRecord[] = [];
    let failure = '';
    try {
      logs = await fetchConnectionLogs();
    } catch (error) {
      failure = errorText(error) || 'Failed to refresh connection status.';
    }
    if (poll !== this.#poll) return this.#env.log('Ignoring stale connection logs refresh result after invalidation');
    this.#poll = null;
    if (failure) {
      this.#env.log('Connection logs refresh failed', { failure }, 'warn');
      this.#change({ lastError: failure });
    } else {
      // The backend answers again: its silence is no longer an error.
      if (this.#pollFailure && this.#pollFailure === this.#state.lastError) this.#change({ lastError: '' });
      this.#onPolled(findMatchingConnectionLog(logs, this.#context), onlyConnected, withDetails);
    }
    this.#pollFailure = failure;
  }

  #onPolled(found: ConnectionLogRecord | null, onlyConnected: boolean, withDetails: boolean) {
    const polled = readPolledStatus(found);
    const { label, reconnecting, actionPending } = this.#state;
    // The backend has not taken the connect yet: the failure is the last attempt's.
    if (polled.failure && actionPending) return;
    this.#followStages(found);
    if (onlyConnected && polled.label !== 'CONNECTED') return;
    if (polled.failure) return this.#tunnelFailed(polled.label, polled.failure);
    if (this.#awaitsVerdictOnCode() && isWrongMfaOutcome(label, polled)) return this.#tunnelFailed(polled.label, '');
    if (label !== 'CONNECTED' && polled.label === 'CONNECTED') return this.#connected();

    // A connect that this page did not send has no deadline: polls end it, as they do a tunnel.
    const isOwnConnect = actionPending || isFollowing(this.#state.progress);
    if (label !== 'CONNECTED' && (label !== 'CONNECTING' || isOwnConnect)) {
      if (shouldAdoptPolledStatus(label, polled.label)) this.#show(polled.label);
      return;
    }
    this.#polls = advanceStatusPollTracker(polled.label, this.#polls);
    if (this.#polls.drop) {
      this.#env.log('No tunnel on consecutive status polls; showing it as disconnected');
      return this.#show(polled.label);
    }
    if (label !== 'CONNECTED') return;
    this.#change({ reconnecting: this.#polls.reconnecting });
    if (polled.label === 'CONNECTED' && (withDetails || reconnecting)) void this.refreshConnectionData();
  }

  #followStages(found: ConnectionLogRecord | null) {
    let progress = advanceConnectStage(this.#state.progress, found?.phase);
    const fallbacks = toFiniteNumber(found?.route_fallbacks ?? Number.NaN, -1);
    if (fallbacks >= 0) {
      // Another route is being tried: the stage has all its time before it again.
      if (this.#routeFallbacks !== null && fallbacks > this.#routeFallbacks) progress = rearmStage(progress);
      this.#routeFallbacks = fallbacks;
    }
    this.#change({ progress });
  }

  #tunnelFailed(label: TunnelStatus, reported: string) {
    const { progress } = this.#state;
    const reason = reported || GENERIC_CONNECT_FAILURE;
    // A connect that has not been sent yet is not what failed.
    if (progress === STARTING || !isFollowing(progress)) return this.#show(label, { lastError: reason });
    this.#connectFailed(this.#withCode ? mfaFailureText(reason) : reason, { label });
  }

  /** The backend took a connect with a code: if the tunnel just ends now, it was the wrong one. */
  #awaitsVerdictOnCode(): boolean {
    const { label, actionPending, progress } = this.#state;
    return this.#withCode && !actionPending && label !== 'CONNECTED' && isFollowing(progress);
  }

  #connected() {
    const { label, actionPending, progress } = this.#state;
    // The outcome is known: an answer to the connect that is still to come cannot change it.
    if (actionPending || isFollowing(progress)) this.#supersede();
    if (label !== 'CONNECTED') {
      this.#endedAt = 0;
      this.#show('CONNECTED', { lastError: '', progress: reachConnected(progress) });
    }
    this.#change({ reconnecting: false });
    this.clearConnectAssist();
  }

  /** What was pushed before the computer slept or the backend ended says nothing about now. */
  #trustPolls() {
    this.#polls = CONFIRMED_POLLS;
  }

  #justEnded(milliseconds: number): boolean {
    return this.#endedAt > 0 && this.#env.clock.now() - this.#endedAt < milliseconds;
  }

  #onVisibility() {
    if (!this.#env.isVisible()) return this.#meter.save();
    this.#meter.publish();
    void this.#pollStatus({ withDetails: true });
  }

  // ---- The state, and what follows from it ----

  /** Every change of the tunnel's state goes through here. */
  #show(label: TunnelStatus, changes: Partial<RuntimeState> = {}) {
    const tone = statusToneOf(label);
    if (tone !== statusToneOf(this.#state.label)) this.#endHeard = tone === 'disconnected';
    if (tone === 'connected') this.#meter.run();
    if (tone === 'connecting') this.#meter.pause();
    if (tone === 'disconnected') {
      this.#meter.reset();
      this.#lockedUntil = 0;
    }
    if (tone !== 'connected') this.#polls = CONFIRMED_POLLS;
    this.#change({ label, reconnecting: false, ...(tone === 'disconnected' && { connectionData: null }), ...changes });
  }

  /** The assist belongs to the network page and to the profile that it was opened for. */
  #assist(assist: ConnectAssist) {
    const { activePage, startup } = this.#inputs;
    const here = activePage === 'network' && startup.status === 'ready';
    this.#change({ assist: here ? assist : IDLE_CONNECT_ASSIST });
  }

  #adoptContext(context: ConnectionContext) {
    const { assist, progress } = this.#state;
    const other = context.key !== this.#context.key;
    this.#context = context;
    if (!other) return;
    if (assist.context && assist.context.key !== context.key) this.clearConnectAssist();
    // A connect that was sent for another profile has nothing to say about this one, least of all that it failed.
    if (progress !== STARTING && isFollowing(progress)) this.#letGo();
  }

  #change(changes: Partial<RuntimeState>) {
    this.#state = { ...this.#state, ...changes };
    this.#settle();
  }

  #settle() {
    this.#followProgress();
    this.#statusPolls.follow(this.#pollRhythm());
    this.#followDetails();
    const shown = this.#buildShown();
    if (!isSameState(shown, this.#shown.getState())) this.#shown.setState(shown);
  }

  #followProgress() {
    const { progress } = this.#state;
    if (progress === this.#timedProgress) return;
    this.#timedProgress = progress;
    this.#stopProgressTimer();
    const timeout = progressTimeout(progress);
    if (!timeout) return;
    this.#stopProgressTimer = this.#env.clock.after(timeout.ms, () => {
      if (timeout.next === 'abandon') this.#abandon(timeout.text);
      else
        this.#change({ progress: timeout.next === 'leave' ? leaveConnectProgress(progress) : IDLE_CONNECT_PROGRESS });
    });
  }

  #pollRhythm(): Rhythm | null {
    const { label, actionPending, progress } = this.#state;
    const { key, hasIdentity } = this.#context;
    const tone = statusToneOf(label);
    const isPreparing = actionPending && tone !== 'connecting';
    if (!this.#inputs.enabled || !hasIdentity || isPreparing || this.#retrying) return null;
    const work = () => void this.#pollStatus();
    if (tone === 'connecting' || isFollowing(progress)) {
      return { name: `connecting|${key}`, first: 0, every: CONNECTING_POLL_MS, work };
    }
    if (tone === 'connected') {
      return { name: `connected|${key}`, first: CONNECTED_POLL_MS, every: CONNECTED_POLL_MS, work };
    }
    return { name: `idle|${key}`, first: IDLE_POLL_MS, every: IDLE_POLL_MS, work: () => this.#pollIdle() };
  }

  /** Finds a tunnel that the backend brought up by itself, or the end of one that it took down. */
  #pollIdle() {
    const { label, progress, assist } = this.#state;
    // A prompt that nobody answers may stay for long.
    if (progress.active || !['idle', 'awaiting-mfa'].includes(assist.phase)) return;
    void this.#pollStatus({ onlyConnected: label !== 'DISCONNECTING' });
  }

  /** They show on the network page, and the files page tells the company drive where a file comes from. */
  #followDetails() {
    const { key, connectionPayload: request } = this.#context;
    const { enabled, activePage } = this.#inputs;
    const isWanted = enabled && ['network', 'files'].includes(activePage) && this.#state.label === 'CONNECTED';
    this.#details.follow(isWanted && request ? { key, request } : null);
  }

  #buildShown(): NetworkState {
    return shownState(this.#state, this.#context, this.#inputs.enabled);
  }
}

const contextOf = ({ bootstrap, appVariables }: RuntimeStartup): ConnectionContext =>
  buildConnectionContext(bootstrap, appVariables);
