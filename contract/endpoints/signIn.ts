import type { AuthResultPayload, AuthStartedEvent } from '../backend.ts';

/** Signing in at a company directory. */
export interface SignInCalls {
  START_AUTH: () => AuthStartedEvent;
  HANDLE_AD_CALLBACK: (sent: { code: string; state: string | null }) => AuthResultPayload;
}
