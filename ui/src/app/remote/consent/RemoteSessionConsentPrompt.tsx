import { lazy, useEffect, useState } from 'react';
import { systemClock } from '../../clock.ts';
import { LoadedPart } from '../../kit/LoadedPart.tsx';
import { useStore } from '../../store.ts';
import { createConsent } from './consent.ts';

const ConsentDialog = lazy(() => import('./ConsentDialog.tsx'));

/** Listens for requests to access this computer. The dialog is loaded with the first one. */
export function RemoteSessionConsentPrompt() {
  const [consent] = useState(() => createConsent(systemClock));
  useEffect(() => consent.start(), [consent]);
  const isAsked = useStore(consent, ({ request }) => request !== null);
  return (
    <LoadedPart when={isAsked}>
      <ConsentDialog consent={consent} />
    </LoadedPart>
  );
}
