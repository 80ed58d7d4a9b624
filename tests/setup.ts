/** Builds the page and starts one server with the simulated market and one browser for all browser tests. */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import { findChromium, installChromium } from '../scripts/chromium';
import { buildPageInto } from '../scripts/build-page';
import { startSlowProxy } from './slow-browser-proxy';
import { startServer } from './start-server';

declare module 'vitest' {
  export interface ProvidedContext {
    address: string;
    browser: string;
    /** The folder of the built page, for tests that start their own server. */
    pageDir: string;
    /** The server's data folder, which contains its e-mails. */
    dataDir: string;
  }
}

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  rmSync('.cache/failed', { recursive: true, force: true });
  // The tests have their own build, so that `npm run build` can't replace its files meanwhile.
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-tests-'));
  await buildPageInto(join(folder, 'page'), { plain: true });

  // The season is fixed, so that the seasonal theme doesn't depend on the server's date.
  mkdirSync(join(folder, 'data'));
  writeFileSync(join(folder, 'data', 'conditions.json'), JSON.stringify({ season: 'winter' }));
  const { server, address } = await startServer({ dataDir: join(folder, 'data'), pageDir: join(folder, 'page') });
  const browser = await chromium.launchServer({ executablePath: findChromium() ?? installChromium() });
  project.provide('address', address);
  project.provide('pageDir', join(folder, 'page'));
  project.provide('dataDir', join(folder, 'data'));
  project.provide('browser', process.env['SLOW'] ? await startSlowProxy(browser.wsEndpoint()) : browser.wsEndpoint());

  return async () => {
    await browser.close();
    await server.close();
    rmSync(folder, { recursive: true, force: true });
  };
}
