import { bridgeFunction } from '../../bridge.ts';

export const COPIED_SECONDS = 30;

/** The host clears the clipboard later, because a page can only do that while its window has the focus. */
export const copyPasswordWithAutoClear = async (password: string): Promise<void> =>
  bridgeFunction('copySecret', '')(password);
