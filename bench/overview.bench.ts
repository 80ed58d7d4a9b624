/** What the first screen does every few seconds, in a real browser: new prices, the live view, every figure and one layout. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { findChromium, installChromium } from '../scripts/chromium';
import { makePage } from '../scripts/page';
import { createServer } from '../server/app';
import { addDays } from '../src/foundation/days';
import type { Namespace } from '../src/foundation/qz';
import { DAYS, FIRST, longHistory } from './history';
import { measured } from './measure';

declare const QZ: Required<Namespace>;

const RUNS = 200;

const folder = mkdtempSync(join(tmpdir(), 'jovimar-bench-'));
// The page is built into the folder first, because the server is told below to take its page from
// there.
await makePage(join(folder, 'page'));
const server = await createServer({
  port: 0, host: '127.0.0.1', dataDir: join(folder, 'data'), pageDir: join(folder, 'page'), simulated: true, marketRate: 1000,
});
const address = await server.listen({ port: 0, host: '127.0.0.1' });
const browser = await chromium.launch({ executablePath: findChromium() ?? installChromium() });
try {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  // Only the date stands still, so "today" is the same in every run. Timers go on running.
  await page.clock.setFixedTime(`${addDays(FIRST, DAYS)}T12:00:00`);
  // An init script runs before the page's own scripts, so it has to be added before `goto`.
  await page.addInitScript(() => Object.assign(globalThis, { QZ_SPLASH_MS: 1, QZ_LOW_GPU: true }));
  await page.goto(address);
  await page.waitForSelector('#view[data-view]');

  const times = await page.evaluate(({ doc, runs }) => {
    const { app, engine, views } = QZ;
    app.paused = true;
    doc.settings.returnPeriod = 'ALL';
    engine.set(doc);
    for (const { id } of doc.assets) app.prices[id] = { p: 10 + Math.random(), ch24: 0.01 };
    app.live = engine.liveView(app.prices);
    app.go('overview');
    return Array.from({ length: runs }, () => {
      // A price moves by at most 0.1 %, since 0.5 / 500 = 0.001. This happens before the clock
      // starts, so it isn't measured.
      for (const entry of Object.values(app.prices)) if (entry) entry.p *= 1 + (Math.random() - 0.5) / 500;
      const began = performance.now();
      app.live = engine.liveView(app.prices);
      views['overview']?.update(app.live);
      // Asking for a rectangle makes the browser do the pending layout now. Otherwise that would
      // happen after the time is taken.
      document.querySelector('.cols')?.getBoundingClientRect();
      return performance.now() - began;
    });
  }, { doc: longHistory(), runs: RUNS });

  times.sort((a, b) => a - b);
  // Of 200 sorted times, index 100 is the usual one and the last is the slowest.
  measured.push({ name: 'a tick on the overview', usual: times[RUNS >> 1] ?? 0, worst: times.at(-1) ?? 0, runs: RUNS, limit: 4 });
} finally {
  // This also runs after a failure. The folder goes last, because the server keeps its data in it.
  await browser.close();
  await server.close();
  rmSync(folder, { recursive: true, force: true });
}
