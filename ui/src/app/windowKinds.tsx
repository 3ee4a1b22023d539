/** What a window is, told by the hash of its address alone. */
import { lazy, type ReactNode } from 'react';
import { LoadedPart } from './kit/LoadedPart.tsx';
import { MainWindow } from './root/MainWindow.tsx';

const NotYet = lazy(() => import('./kit/NotYet.tsx'));
const WidgetWindow = lazy(async () => ({ default: (await import('./tools/WidgetWindow.tsx')).WidgetWindow }));

/** A window of its own kind, by the first part of the hash; every other window is the main window. */
const CHILD_WINDOWS: Record<string, (id: string, query: URLSearchParams) => ReactNode> = {
  widget: (id) => <WidgetWindow widgetId={id} />,
  rdp: () => <NotYet name="Remote desktop" />,
  term: () => <NotYet name="Remote terminal" />,
  'oscreen-capture': () => <NotYet name="Screen capture" />,
  hosting: () => <NotYet name="Remote session" />,
};

export function windowContent(hash: string): ReactNode {
  const [, kind = '', id = ''] = /^#\/([\w-]+)\/([^/?#]+)/.exec(hash) ?? [];
  const child = CHILD_WINDOWS[kind];
  if (!child) return <MainWindow />;
  const query = new URLSearchParams(hash.split('?')[1]);
  return <LoadedPart meanwhile={<main />}>{child(decodeURIComponent(id), query)}</LoadedPart>;
}
