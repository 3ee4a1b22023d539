import { useState } from 'react';
import { Failsafe, WindowFailed } from './shell/Failsafe.tsx';
import { windowContent } from './windowKinds.tsx';

/** The page of a window. The kind of window never changes. */
export function App() {
  const [content] = useState(() => windowContent(window.location.hash));
  return <Failsafe fallback={WindowFailed}>{content}</Failsafe>;
}
