import { bridgeFunction } from '../../bridge.ts';

export const COPIED_SECONDS = 30;

/** The host empties the clipboard later, whatever window has the focus by then. */
export const copyPasswordWithAutoClear = async (password: string): Promise<void> =>
  bridgeFunction('copySecret', '')(password);
