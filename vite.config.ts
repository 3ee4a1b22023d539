import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { contentPolicy } from './dev/contentPolicy.ts';

/** The page bundle. Windows open it from the file system, so every address in it is relative. */
export default defineConfig({
  root: 'ui',
  base: './',
  plugins: [react(), contentPolicy],
  build: { target: 'chrome140', outDir: 'dist', emptyOutDir: true, modulePreload: { polyfill: false } },
  test: {
    root: '.',
    // Tests see no styles, except the one that measures the contrast of the colours.
    css: { include: /tokens\.css/ },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{contract,platform,host,tools,dev,ui}/**/*.test.ts'],
          exclude: ['**/node_modules/**', '**/*.e2e.test.ts'],
        },
      },
      { extends: true, test: { name: 'pages', include: ['ui/**/*.test.tsx'], environment: 'happy-dom' } },
      {
        extends: true,
        // Real windows on a virtual display, one file after the other: they share the screen.
        test: { name: 'desktop', include: ['**/*.e2e.test.ts'], fileParallelism: false, testTimeout: 60_000 },
      },
    ],
  },
});
