import { availableParallelism } from 'node:os';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { dictionaryPlugin } from './scripts/phrases/dictionary-plugin.ts';
import { WAIT_TIMEOUT_MS, TEST_TIMEOUT_MS } from './tests/timeouts.ts';

/** While one works on the page, "?host=android" and "?host=windows" in its address bring a stand-in of that host. */
const hostByHand: Plugin = {
  name: 'host-by-hand',
  apply: 'serve',
  transformIndexHtml: () => [
    { tag: 'script', attrs: { type: 'module', src: '/tests/fakes/page-host.ts' }, injectTo: 'head-prepend' },
  ],
};

export default defineConfig({
  // The page also runs from a folder inside the native apps.
  base: './',
  plugins: [hostByHand, dictionaryPlugin],
  // The server or the host stands beside the page: one script arrives sooner than several.
  build: {
    target: 'es2022',
    sourcemap: true,
    chunkSizeWarningLimit: 4000,
    // Reading sixteen dictionaries is much of a build, and no news to whoever starts the app.
    rolldownOptions: { checks: { pluginTimings: false } },
    // The page's security policy takes fonts from files only.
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
          setupFiles: ['tests/fixed-random-cases.ts'],
          // A test that is about another time zone says so.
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
          // Where the pages under test stand: both count the same days.
          env: { TZ: 'UTC' },
          testTimeout: TEST_TIMEOUT_MS,
          hookTimeout: TEST_TIMEOUT_MS,
          expect: { poll: { timeout: WAIT_TIMEOUT_MS } },
          // A page and its browser keep two cores busy.
          maxWorkers: Math.min(4, Math.ceil(availableParallelism() / 2)),
        },
      },
    ],
  },
});
