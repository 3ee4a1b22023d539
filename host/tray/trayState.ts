import type { VpnShellState } from '../../contract/index.ts';
import { textOf } from '../fields.ts';

const STATES: readonly string[] = ['disconnected', 'connecting', 'connected', 'error'] satisfies VpnShellState[];

function normalizeTrayState(value: unknown): VpnShellState {
  const state = textOf(value).trim().toLowerCase();
  return STATES.includes(state) ? (state as VpnShellState) : 'disconnected';
}

/**
 * What the tray shows after a report. While the backend takes a failed attempt down it reports a plain
 * "disconnected", so a problem stays on show until the next attempt.
 */
export function nextVpnShellState(current: VpnShellState, reported: unknown, abort: boolean): VpnShellState {
  const next = normalizeTrayState(reported);
  if (next !== 'disconnected') return next;
  return abort || current === 'error' ? 'error' : 'disconnected';
}

/** What it shows after a command failed for which it had moved ahead. */
export function settledVpnShellState(
  current: VpnShellState,
  optimistic: VpnShellState,
  previous: VpnShellState,
): VpnShellState {
  if (optimistic !== 'connecting') return nextVpnShellState(current, previous, false);
  return current === 'connecting' ? 'error' : current;
}
