import type { Plugin } from 'vite';

/**
 * What the built pages may load and run: their own files, content that they create themselves, and the host's bridge.
 */
const POLICY = {
  'default-src': "'none'",
  'script-src': "'self' 'wasm-unsafe-eval'",
  'worker-src': "'self' blob:",
  'style-src': "'self'",
  // The terminal adds style elements for its colours and its font.
  'style-src-elem': "'self' 'unsafe-inline'",
  'font-src': "'self' data:",
  'img-src': "'self' data: blob:",
  'media-src': "'self' data: blob:",
  'connect-src': "'self' data: blob: ws://127.0.0.1:*",
  'base-uri': "'none'",
  'form-action': "'none'",
};

/**
 * Pages have access to the whole client, so the built page restricts what it loads. A development server needs more.
 */
export const contentPolicy: Plugin = {
  name: 'content-policy',
  apply: 'build',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      attrs: {
        'http-equiv': 'Content-Security-Policy',
        content: Object.entries(POLICY)
          .map((rule) => rule.join(' '))
          .join('; '),
      },
      injectTo: 'head-prepend',
    },
  ],
};
