/**
 * The script and layout time of one price update, with a ten-year diary of 50 assets whose prices all change, on each
 * main screen.
 */
import type { Namespace } from '../../src/foundation/qz';
import { createLongHistory, moveHistoryToYesterday } from '../long-history';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;

const SCREENS = ['overview', 'portfolio', 'assets', 'operations', 'analytics'];
const RUNS = 25;
/** The number of price updates that are measured together, because a single one is too short. */
const TICKS = 15;
/**
 * The number of price updates before the measurement. They take ten seconds, after which the app has loaded and drawn
 * everything.
 */
const WARM_UP = 600;
const LIMIT_MS = 4;
const PARTS = new Set(['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration']);

/** Runs in the page: updates the prices and waits for the frame after each update. */
async function updatePrices(ticks: number): Promise<void> {
  const { app, engine } = QZ;
  for (let tick = 0; tick < ticks; tick++) {
    await new Promise((done) => {
      // The update runs in a task of its own, because the browser counts only such work as script time.
      setTimeout(() => {
        for (const [i, { id }] of (engine.get()?.assets ?? []).entries()) {
          app.prices[id] = {
            p: 10 + i / 10 + ((tick + i) % 7) / 100,
            ch24: (tick % 5) / 100 - 0.02,
            ts: Date.now(),
            src: 'aggregate',
          };
        }
        app.refreshLive();
        QZ.alerts?.sample(app.live);
        QZ.alerts?.evaluate(app.live);
        requestAnimationFrame(() => setTimeout(done));
      });
    });
  }
}

await runInBuiltPage(async (open) => {
  const page = await open();
  // The diary is set directly because it is too large for `localStorage`.
  await page.evaluate((doc) => {
    QZ.app.paused = true;
    QZ.engine.set(doc);
    QZ.app.refreshLive();
  }, moveHistoryToYesterday(createLongHistory()));
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * metrics.reduce((sum, { name, value }) => (PARTS.has(name) ? sum + value : sum), 0);
  };

  for (const screen of SCREENS) {
    await page.evaluate((id) => QZ.app.go(id), screen);
    await page.evaluate(updatePrices, WARM_UP);
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      const before = await worked();
      await page.evaluate(updatePrices, TICKS);
      times.push(((await worked()) - before) / TICKS);
    }
    reportTimes(`tick of the ${screen}`, times, { limit: LIMIT_MS });
  }
});
