/** The time that 200 alerts on 50 assets add to each price update, with a whole day of price samples. */
import type { StoredAlertRule } from '../../src/diary/document/alert-records';
import type { Diary } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { createLongHistory } from '../long-history';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';

declare const QZ: Required<Namespace>;

const RUNS = 25;
/**
 * The number of price updates in a simulated minute. They are measured together, because only the first one goes
 * through all samples.
 */
const TICKS = 12;
const LIMIT_MS = 1;

/**
 * Creates four alerts for each asset. Their conditions are never met, so all alerts are checked at every price update.
 */
function createAlertRules({ assets }: Diary): StoredAlertRule[] {
  const fields = assets.flatMap(({ id: asset }) => [
    { type: 'price', asset, cond: 'above', value: 1e9 } as const,
    { type: 'assetDay', asset, value: 1e9 } as const,
    ...[60, 1440].map((window) => ({ type: 'jump', target: 'asset', asset, window, value: 99 }) as const),
  ]);
  return fields.map((own, i) => Object.assign({ id: `r${i}`, enabled: true, repeat: 'each' } as const, own));
}

/**
 * Runs in the page: simulates a day with one price update per minute, then minutes with `ticks` updates each. Returns
 * the time to store the price samples, followed by the average time per update for each of the last `runs` minutes.
 */
async function measureUpdates({ doc, runs, ticks }: { doc: Diary; runs: number; ticks: number }): Promise<number[]> {
  const { alerts, app, engine, store } = QZ;
  app.paused = true;
  engine.set(doc);
  alerts.sample(null);
  await store.loadBig('qz-jump');
  const times: number[] = [];
  let now = Date.now();
  Date.now = () => now;
  // Saving is switched off during the updates, because the app saves the price samples only every two minutes. The time
  // to save them is measured at the end.
  const { saveBig } = store;
  store.saveBig = () => Promise.resolve(true);
  for (let minute = -1500; minute < runs; minute++) {
    now += 60_000;
    for (const { id } of doc.assets) app.prices[id] = { p: 10 + Math.sin(minute) / 10, ts: now };
    const live = engine.liveView(app.prices, QZ.util.today());
    app.online = true;
    const began = performance.now();
    for (let tick = 0; tick < (minute < -50 ? 1 : ticks); tick++) {
      alerts.sample(live);
      if (minute >= -50) alerts.evaluate(live);
    }
    if (minute >= 0) times.push((performance.now() - began) / ticks);
  }
  if (!alerts.list().some((rule) => rule.target && alerts.move(rule, null))) throw new Error('Nothing was sampled');
  store.saveBig = saveBig;
  const began = performance.now();
  alerts.flush();
  return [performance.now() - began, ...times];
}

await runInBuiltPage(async (open) => {
  const doc = createLongHistory();
  doc.alerts = createAlertRules(doc);
  const [writing = NaN, ...times] = await (await open()).evaluate(measureUpdates, { doc, runs: RUNS, ticks: TICKS });
  reportTimes(`${doc.alerts.length} alerts in a tick`, times, { limit: LIMIT_MS });
  reportTimes('a day of their samples written', [writing]);
});
