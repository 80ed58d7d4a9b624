import { availableParallelism } from 'node:os';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { dictionaryPlugin } from './scripts/phrases/dictionary-plugin.ts';
import { WAIT_TIMEOUT_MS, TEST_TIMEOUT_MS } from './tests/timeouts.ts';

/** Under `npm run dev`, "?host=android" or "?host=windows" in the address runs the page in a simulated native host. */
const hostByHand: Plugin = {
  name: 'host-by-hand',
  apply: 'serve',
  transformIndexHtml: () => [
    { tag: 'script', attrs: { type: 'module', src: '/tests/fakes/page-host.ts' }, injectTo: 'head-prepend' },
  ],
};

/**
 * Newer versions of Node.js have a `localStorage` of their own, which can't store anything without a file. The unit
 * tests need the app's fallback for pages without storage, or replace `localStorage` themselves.
 */
const WITHOUT_NODE_STORAGE = ['--no-experimental-webstorage'].filter((flag) =>
  process.allowedNodeEnvironmentFlags.has(flag),
);

export default defineConfig({
  // The paths are relative, because the page also runs from a folder inside the native apps.
  base: './',
  plugins: [hostByHand, dictionaryPlugin],
  // Most of the app is deliberately one large script, because the server or the native host delivers one file sooner
  // than several. So the limit for the size warning is high.
  build: {
    target: 'es2022',
    sourcemap: true,
    chunkSizeWarningLimit: 4000,
    // Reading the dictionaries takes much of the build time, so the warning about slow plugins is turned off.
    rolldownOptions: { checks: { pluginTimings: false } },
    // Fonts stay separate files, because the page's security policy doesn't allow embedded fonts.
    assetsInlineLimit: (file) => (file.endsWith('.woff2') ? false : undefined),
  },
  test: {
    teardownTimeout: WAIT_TIMEOUT_MS,
    projects: [
      {
        plugins: [dictionaryPlugin],
        test: {
          name: 'unit',
          include: ['{src,server,scripts,years}/**/*.test.ts'],
          environment: 'node',
          execArgv: WITHOUT_NODE_STORAGE,
          setupFiles: ['tests/fixed-random-cases.ts'],
          // Unit tests run in UTC. A test that needs another time zone sets it itself.
          env: { TZ: 'UTC' },
          testTimeout: TEST_TIMEOUT_MS,
          hookTimeout: TEST_TIMEOUT_MS,
          expect: { poll: { timeout: WAIT_TIMEOUT_MS } },
        },
      },
      {
        test: {
          name: 'browser',
          include: ['tests/**/*.test.ts'],
          globalSetup: ['tests/setup.ts'],
          // The tests run in the same time zone as the pages that they open, so that both have the same date.
          env: { TZ: 'UTC' },
          testTimeout: TEST_TIMEOUT_MS,
          hookTimeout: TEST_TIMEOUT_MS,
          expect: { poll: { timeout: WAIT_TIMEOUT_MS } },
          // There is one worker for every two cores, because a page and its browser keep two cores busy. More than four
          // workers are never used.
          maxWorkers: Math.min(4, Math.ceil(availableParallelism() / 2)),
        },
      },
    ],
  },
});
