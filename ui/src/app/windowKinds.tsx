/** The hash of a window's address determines what it shows. */
import { lazy, type ReactNode } from 'react';
import { LoadedPart } from './kit/LoadedPart.tsx';
import { MainWindow } from './root/MainWindow.tsx';

const RdpSessionWindow = lazy(() => import('./remote/viewer/RdpSessionWindow.tsx'));
const TermSessionView = lazy(() => import('./remote/terminal/TermSessionView.tsx'));
const RdpHostIndicator = lazy(() => import('./remote/indicator/RdpHostIndicator.tsx'));
const OScreenCaptureWindow = lazy(() => import('./remote/capture/OScreenCaptureWindow.tsx'));
const WidgetWindow = lazy(async () => ({ default: (await import('./tools/WidgetWindow.tsx')).WidgetWindow }));

/** The windows by the first part of the hash. All others are main windows. */
const CHILD_WINDOWS: Record<string, (id: string, query: URLSearchParams) => ReactNode> = {
  widget: (id) => <WidgetWindow widgetId={id} />,
  rdp: (id) => <RdpSessionWindow sessionId={id} />,
  term: (id) => <TermSessionView sessionId={id} />,
  hosting: (id, query) => (
    <RdpHostIndicator sessionId={id} type={query.get('type') ?? 'screen'} peer={query.get('peer') ?? ''} />
  ),
  'oscreen-capture': (id, query) => (
    <OScreenCaptureWindow
      sessionId={id}
      maxWidth={Number(query.get('w')) || 1920}
      maxHeight={Number(query.get('h')) || 1080}
    />
  ),
};

export function windowContent(hash: string): ReactNode {
  const [, kind = '', id = ''] = /^#\/([\w-]+)\/([^/?#]+)/.exec(hash) ?? [];
  const child = CHILD_WINDOWS[kind];
  if (!child) return <MainWindow />;
  const query = new URLSearchParams(hash.split('?')[1]);
  return <LoadedPart meanwhile={<main />}>{child(decodeURIComponent(id), query)}</LoadedPart>;
}
