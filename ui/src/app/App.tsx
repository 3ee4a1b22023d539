import { useState } from 'react';
import { Failsafe, WindowFailed } from './shell/Failsafe.tsx';
import { windowContent } from './windowKinds.tsx';

/** The whole of a window's page. What kind of window it is never changes. */
export function App() {
  const [content] = useState(() => windowContent(window.location.hash));
  return <Failsafe fallback={WindowFailed}>{content}</Failsafe>;
}
