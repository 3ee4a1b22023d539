/** The state of the window with a shell on another computer. */
import { t } from 'i18next';
import type { TermFrameMessage } from '../../../../../contract/index.ts';
import { createStore } from '../../store.ts';
import { tellFramesTaken } from '../framesTaken.ts';
import { countLines, isTerminalReply, needsConfirmation } from './paste.ts';
import { sendTerminalInput, sendTerminalResize, type TerminalInputResult } from './terminalInput.ts';

export const TERMINAL_DEFAULT_COLS = 120;
export const TERMINAL_DEFAULT_ROWS = 30;

interface RemoteTerminalState {
  live: boolean;
  /** The text over the terminal while the session is not live. */
  overlay: string;
  busy: boolean;
  shell: string;
  cols: number;
  rows: number;
  /** The number of lines in a paste that the user has to confirm; 0 if there is none. */
  pasteLines: number;
  inputError: string;
}

/** Shows the output of the shell. */
interface Emulator {
  readonly cols: number;
  readonly rows: number;
  /** Calls `drawn` when it has processed the output. */
  write(bytes: Uint8Array, drawn: () => void): void;
}

export type RemoteTerminal = ReturnType<typeof createRemoteTerminal>;

export function createRemoteTerminal(sessionId: string) {
  const store = createStore<RemoteTerminalState>({
    live: false,
    overlay: t('widgets.content.termSession.connecting'),
    busy: true,
    shell: '',
    cols: TERMINAL_DEFAULT_COLS,
    rows: TERMINAL_DEFAULT_ROWS,
    pasteLines: 0,
    inputError: '',
  });
  const change = (changes: Partial<RemoteTerminalState>) => store.setState({ ...store.getState(), ...changes });
  /** The shell has started. Sizes can only be sent after this. */
  let isReady = false;
  /** The reason for the end is already shown, and stays there when the connection closes. */
  let hasEnded = false;
  let waitingPaste = '';

  const stopWith = (overlay: string) => change({ live: false, busy: false, overlay });
  const taken = () => tellFramesTaken(sessionId, 1);

  function onFrame(emulator: Emulator, message: TermFrameMessage): void {
    if (message.sessionId !== sessionId) return;
    if (message.type === 'data') {
      emulator.write(message.bytes, taken);
      return;
    }
    taken();
    switch (message.type) {
      case 'ready':
        isReady = true;
        hasEnded = false;
        change({ shell: message.shell, live: true, busy: false, overlay: '' });
        onResize(emulator);
        break;
      case 'exit': {
        const { code } = message;
        hasEnded = true;
        stopWith(
          code === null
            ? t('widgets.content.termSession.exitedNoCode')
            : t('widgets.content.termSession.exited', { code }),
        );
        break;
      }
      case 'error': {
        const { local, message: reason } = message;
        hasEnded = true;
        stopWith(
          local
            ? t('widgets.content.termSession.localFailure', { message: reason })
            : t('widgets.content.termSession.hostRefused', { message: reason }),
        );
        break;
      }
      case 'closed':
        if (!hasEnded) stopWith(t('widgets.content.termSession.sessionEnded'));
    }
  }

  function onResize({ cols, rows }: Pick<Emulator, 'cols' | 'rows'>): void {
    if (!isReady || !cols || !rows) return;
    change({ cols, rows });
    sendTerminalResize(sessionId, cols, rows);
  }

  /** Gets typed and pasted text, and the emulator's automatic answers. */
  function onInput(text: string): void {
    if (waitingPaste && !isTerminalReply(text)) holdPaste(waitingPaste + text);
    else if (!waitingPaste && needsConfirmation(text)) holdPaste(text);
    else if (text) void send(text);
  }

  function holdPaste(text: string): void {
    waitingPaste = text;
    change({ pasteLines: text ? countLines(text) : 0 });
  }

  async function send(text: string): Promise<void> {
    const result = await sendTerminalInput(sessionId, new TextEncoder().encode(text));
    change({ inputError: result.ok ? '' : inputErrorText(result) });
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,

    /** The host then sends all output of the shell since its start. */
    start(emulator: Emulator): () => void {
      const { on, termSubscribe } = globalThis.desktopBridge ?? {};
      if (!on) {
        stopWith(t('widgets.content.termSession.bridgeUnavailable'));
        return () => {};
      }
      const stop = on('term-frame', (message) => onFrame(emulator, message));
      termSubscribe?.({ sessionId }).catch(() => {});
      return stop;
    },
    onResize,
    onInput,
    dropPaste: () => holdPaste(''),
    sendPaste(): void {
      const text = waitingPaste;
      holdPaste('');
      void send(text);
    },
  };
}

function inputErrorText({ partial, error: reason, delivered: bytes }: TerminalInputResult): string {
  return partial
    ? t('widgets.content.termSession.inputPartlySent', { reason, bytes })
    : t('widgets.content.termSession.inputNotSent', { reason });
}
