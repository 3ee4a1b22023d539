import { callBackend } from '../backend/callBackend.ts';
import type { PageHandlers, Services } from '../services.ts';

/** Starts the sign-in at a company directory. The backend provides the address for the sign-in window. */
export function createSignInStart(
  { backend, broadcastToRenderer, log }: Pick<Services, 'backend' | 'broadcastToRenderer' | 'log'>,
  openAuthWindow: (url: string) => void,
) {
  async function startSignIn(): Promise<void> {
    try {
      const answer = await callBackend(backend, 'START_AUTH');
      broadcastToRenderer('auth-started', answer);
      if (typeof answer.auth_url === 'string' && answer.auth_url) openAuthWindow(answer.auth_url);
    } catch (error) {
      log.devError('AD auth start failed:', error);
      // The page waits for this event, and has its own error message.
      broadcastToRenderer('auth-started', { status: 'error', error: '' });
    }
  }

  return { handlers: { messages: { 'trigger-ad-auth': () => void startSignIn() } } satisfies PageHandlers };
}
