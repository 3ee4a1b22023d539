import { useEffect } from 'react';
import { errorText } from '../../requests.ts';
import { createBrowserCapture } from './browserCapture.ts';
import { createOScreenCaptureEncoder } from './captureEncoder.ts';

interface OScreenCaptureWindowProps {
  sessionId: string;
  maxWidth: number;
  maxHeight: number;
}

/** An invisible page that sends this computer's screen to a viewer. */
export default function OScreenCaptureWindow({ sessionId, maxWidth, maxHeight }: OScreenCaptureWindowProps) {
  useEffect(() => {
    const api = globalThis.desktopBridge?.oscreenCapture;
    if (!api || !sessionId) return;
    const log = (line: string) => console.log('[oscreen-capture]', line);
    const encoder = createOScreenCaptureEncoder({
      sessionId,
      maxWidth,
      maxHeight,
      api,
      env: createBrowserCapture(),
      log,
    });
    encoder.start().catch((error) => {
      log('start failed');
      api.send(sessionId, { type: 'error', reason: 'capture_failed', detail: errorText(error) }, null);
      encoder.stop();
    });
    return encoder.stop;
  }, [sessionId, maxWidth, maxHeight]);
  return null;
}
