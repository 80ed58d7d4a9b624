/** Opens the built page in Chromium, with a server of its own and the simulated market. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type CDPSession, chromium, type Page } from 'playwright-core';
import { findChromium, installChromium } from '../scripts/chromium';
import { buildPageInto } from '../scripts/build-page';
import { createServer } from '../server/app';
import { skipSetup } from '../tests/skip-setup';

const sessions = new WeakMap<Page, CDPSession>();

/**
 * Returns how many milliseconds of processor time the page's scripts have used so far. The browser doesn't count code
 * that continues after an `await`.
 */
export async function getScriptTime(page: Page): Promise<number> {
  const { metrics } = (await sessions.get(page)?.send('Performance.getMetrics')) ?? { metrics: [] };
  return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Infinity);
}

/**
 * Opens the page with these records in `localStorage` and waits for the first screen. The workspace with tabs and the
 * animated city are switched off unless `how` switches them on.
 */
export type OpenPage = (
  storage?: Readonly<Record<string, unknown>>,
  how?: { workspace?: boolean; city?: boolean },
) => Promise<Page>;

export async function runInBuiltPage(work: (open: OpenPage) => Promise<void>): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-bench-'));
  await buildPageInto(join(folder, 'page'));
  const server = await createServer({
    port: 0,
    host: '127.0.0.1',
    dataDir: join(folder, 'data'),
    pageDir: join(folder, 'page'),
    simulated: true,
    marketRate: 1000,
    unlimited: true,
  });
  const address = await server.listen({ port: 0, host: '127.0.0.1' });
  const browser = await chromium.launch({ executablePath: findChromium() ?? installChromium() });
  try {
    await work(async (storage = {}, { workspace = false, city = false } = {}) => {
      const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
      await context.addInitScript((records) => {
        Object.assign(globalThis, { QZ_SPLASH_MS: 1 });
        localStorage.setItem('qz-aux-qz-whatsnew', '{"seen":"999.0"}');
        for (const [key, record] of Object.entries(records)) localStorage.setItem(key, JSON.stringify(record));
      }, storage);
      await context.addInitScript((off) => Object.assign(globalThis, { QZ_NO_TERM: off }), !workspace);
      // The animated city is switched off unless a benchmark asks for it, because it would add to the measured script
      // time.
      await context.addInitScript((off) => Object.assign(globalThis, { QZ_NO_CITY: off }), !city);
      await context.addInitScript(skipSetup);
      const page = await context.newPage();
      const session = await context.newCDPSession(page);
      sessions.set(page, session);
      await session.send('Performance.enable', { timeDomain: 'threadTicks' });
      await page.goto(address, { waitUntil: 'commit' });
      await page.waitForSelector('#view[data-view]');
      return page;
    });
  } finally {
    await browser.close();
    await server.close();
    rmSync(folder, { recursive: true, force: true });
  }
}
