/** What one tick costs the processor while the overview shows ten years of fifty assets, whose prices have all moved. */
import type { Diary } from '../src/diary/types';
import { addDays, diffDays, today } from '../src/foundation/days';
import type { Namespace } from '../src/foundation/qz';
import { longHistory } from './history';
import { measured } from './measure';
import { inPage } from './page';

declare const QZ: Required<Namespace>;

const RUNS = 15;
/** In one go: a single one is too short to measure. */
const TICKS = 20;
const LIMIT_MS = 4;

/** The same history, closed up to yesterday. */
function upToNow(doc: Diary): Diary {
  const by = diffDays(doc.days.at(-1)?.d ?? today(), today()) - 1;
  for (const day of doc.days) day.d = addDays(day.d, by);
  for (const op of doc.ops) Object.assign(op, { d: addDays(op.d, by), t: op.t + by * 86_400_000 });
  return doc;
}

await inPage(async (open) => {
  const page = await open();
  // A browser's storage has no room for it.
  await page.evaluate((doc) => {
    QZ.engine.set(doc);
    QZ.app.refreshLive();
    QZ.app.go('overview');
  }, upToNow(longHistory()));
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? NaN);
  };

  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const before = await worked();
    await page.evaluate(([run, ticks]) => {
      const { app, engine } = QZ;
      const assets = engine.get()?.assets ?? [];
      for (let tick = 0; tick < ticks; tick++) {
        for (const [i, { id }] of assets.entries()) {
          app.prices[id] = { p: 10 + i / 10 + ((run + tick) % 7) / 100, ch24: (tick % 5) / 100 - 0.02, ts: Date.now(), src: 'aggregate' };
        }
        app.refreshLive();
        QZ.alerts?.sample(app.live);
        QZ.alerts?.evaluate(app.live);
      }
    }, [run, TICKS] as const);
    times.push((await worked() - before) / TICKS);
  }
  times.sort((a, b) => a - b);
  measured.push({ name: 'tick of the overview', usual: times[RUNS >> 1] ?? NaN, worst: times.at(-1) ?? NaN, runs: RUNS * TICKS, limit: LIMIT_MS });
});
