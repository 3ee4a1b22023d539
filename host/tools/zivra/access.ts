import type { BackendRecord, ZivraAccessState, ZivraStatus } from '../../../contract/index.ts';
import { callBackend } from '../../backend/callBackend.ts';
import { recordOf, textOf } from '../../fields.ts';
import type { PageHandlers, Services } from '../../services.ts';
import { readZivraPolicy, type ZivraBlock, type ZivraPolicy, zivraBlockNow, zivraPolicyUsable } from './policy.ts';

/** How long the company's server may take to answer. */
const ZIVRA_ANSWER_WAIT_MS = 15_000;
/** How long the backend may take to reconnect to the server. */
const ZIVRA_LINK_DOWN_WAIT_MS = 120_000;
/** A second "off" within this time confirms the first. */
const ZIVRA_DISABLE_CONFIRM_WINDOW_MS = 30_000;

const ZIVRA_WIDGET_ID = 'zivra';

export type ZivraAccess = ReturnType<typeof createZivraAccess>;

/**
 * Whether the assistant may be used, which the company's server decides for the active account. She is off until the
 * server has allowed it. After that, a single "off" is not enough to disable her: the server is asked again first.
 */
export function createZivraAccess(
  { backend, broadcastToRenderer, log }: Pick<Services, 'backend' | 'broadcastToRenderer' | 'log'>,
  { closeWidgetWindow }: { closeWidgetWindow(toolId: string, options: { forget: boolean }): void },
) {
  let zivraStatus: ZivraStatus = 'checking';
  let zivraPolicy: ZivraPolicy | null = null;
  let zivraBlock: ZivraBlock = null;
  /** Whether the server itself has answered for this account, rather than the stored copy of its last answer. */
  let zivraHeard = false;
  let zivraAccountKey = '';
  let zivraAccountReported = false;
  let zivraDisableArmedAt = Number.NEGATIVE_INFINITY;
  let wait: { deadline: number; timer: ReturnType<typeof setTimeout> } | null = null;

  const isGranted = () => zivraStatus === 'granted';

  const zivraRendererState = (): ZivraAccessState => ({
    accountKey: zivraAccountKey,
    accountKnown: zivraAccountReported,
    enabled: isGranted(),
    status: zivraStatus,
    blocked: isGranted() ? zivraBlockNow(zivraBlock, Date.now()) : null,
    connections: zivraPolicy?.connections ?? [],
    defaultConnectionId: zivraPolicy?.defaultConnectionId ?? '',
    defaultModelId: zivraPolicy?.defaultModelId ?? '',
    zivraVersion: zivraPolicy?.version ?? '',
  });
  const broadcastZivraAccess = () =>
    broadcastToRenderer('zivra-access-changed', { ...zivraRendererState(), ts: Date.now() });

  function become(next: ZivraStatus, nextPolicy: ZivraPolicy | null): void {
    log.devLog(`The assistant's access: ${zivraStatus} -> ${next}`);
    zivraStatus = next;
    zivraPolicy = nextPolicy;
    zivraBlock = nextPolicy?.blocked ?? null;
    zivraDisableArmedAt = Number.NEGATIVE_INFINITY;
    broadcastZivraAccess();
  }

  // ---- Waiting for an answer ----

  /** Asking again does not extend the time: the earlier deadline applies. */
  function awaitZivraAnswer(milliseconds: number): void {
    const deadline = performance.now() + milliseconds;
    if (wait && wait.deadline <= deadline) return;
    zivraAnswered();
    wait = { deadline, timer: setTimeout(giveUpWaiting, milliseconds) };
  }

  function zivraAnswered(): void {
    clearTimeout(wait?.timer);
    wait = null;
  }

  function giveUpWaiting(): void {
    wait = null;
    if (!isGranted() && zivraStatus !== 'checking') return;
    log.devLog(`The assistant's access: ${zivraStatus} -> unanswered`);
    // Policy and window are kept, because the answer may still arrive.
    zivraStatus = 'unanswered';
    zivraDisableArmedAt = Number.NEGATIVE_INFINITY;
    broadcastZivraAccess();
  }

  function requestZivraPolicyRefresh(): void {
    awaitZivraAnswer(ZIVRA_ANSWER_WAIT_MS);
    callBackend(backend, 'zivra_policy_refresh').catch((error) =>
      log.devWarn("Could not ask for the assistant's policy:", error),
    );
  }

  function zivraLinkLost(): void {
    if (isGranted() || zivraStatus === 'checking') awaitZivraAnswer(ZIVRA_LINK_DOWN_WAIT_MS);
  }

  // ---- Answers ----

  function receiveZivraPolicy(message: BackendRecord): void {
    const isOn = message.enabled === true;
    const received = readZivraPolicy(message);
    if (message.source === 'store') {
      // The stored policy only applies until the server answers, and never restores what the server has revoked.
      if (zivraStatus === 'checking' && isOn && zivraPolicyUsable(received)) become('granted', received);
      return;
    }
    zivraAnswered();
    const isFirstAnswer = !zivraHeard;
    zivraHeard = true;
    if (!isOn) disableZivra(message.reason === 'no_connection' ? 'not_set_up' : 'denied', isFirstAnswer);
    else if (zivraPolicyUsable(received)) become('granted', received);
    else become('not_set_up', null);
  }

  /** The server said "off". If access was only based on the stored policy, it ends immediately. */
  function disableZivra(reason: 'denied' | 'not_set_up', isFirstAnswer = false): void {
    const now = performance.now();
    const isConfirmed = isFirstAnswer || now - zivraDisableArmedAt <= ZIVRA_DISABLE_CONFIRM_WINDOW_MS;
    if (isGranted() && !isConfirmed) {
      zivraDisableArmedAt = now;
      requestZivraPolicyRefresh();
      return;
    }
    if (isGranted()) closeWidgetWindow(ZIVRA_WIDGET_ID, { forget: true });
    become(reason, null);
  }

  /** The server refused a question for a reason that also applies to further ones. */
  function blockZivra(reason: ZivraBlock): void {
    if (!isGranted()) return;
    zivraBlock = reason;
    broadcastZivraAccess();
  }

  // ---- The active account ----

  function onReportActiveAccount(account: unknown): void {
    const key = accountKeyOf(account);
    if (zivraAccountReported && key === zivraAccountKey) return;
    const isFirstReport = !zivraAccountReported;
    zivraAccountReported = true;
    zivraAccountKey = key;
    if (!isFirstReport) {
      restartZivraCheck();
      return;
    }
    if (zivraAccountKey && !zivraHeard) awaitZivraAnswer(ZIVRA_ANSWER_WAIT_MS);
    broadcastZivraAccess();
  }

  function restartZivraCheck(): void {
    zivraAnswered();
    zivraHeard = false;
    if (zivraAccountKey) requestZivraPolicyRefresh();
    become('checking', null);
  }

  return {
    receiveZivraPolicy,
    zivraLinkLost,
    onReportActiveAccount,
    requestZivraPolicyRefresh,
    disableZivra,
    blockZivra,
    get status() {
      return zivraStatus;
    },
    /** Contains the token, so it is only for requests to the company's server. */
    get policy() {
      return zivraPolicy;
    },
    get accountKey() {
      return zivraAccountKey;
    },

    handlers: {
      requests: { 'get-zivra-access': zivraRendererState },
      messages: { 'report-active-account': (_from, account) => onReportActiveAccount(account) },
    } satisfies PageHandlers,
  };
}

/** The pages derive the same key, to keep the conversations of different accounts apart. */
function accountKeyOf(account: unknown): string {
  const { email, company } = recordOf(account) ?? {};
  const parts = [email, company].map((part) => textOf(part).trim().toLowerCase());
  return parts.some(Boolean) ? parts.join('|') : '';
}
