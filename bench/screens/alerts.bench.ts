/** What 200 rules over fifty assets add to a tick, with a whole day of samples behind each sharp-move rule. */
import type { StoredAlertRule } from '../../src/diary/document/alert-records';
import type { Diary } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { longHistory } from '../history';
import { report } from '../measure';
import { inPage } from '../page';

declare const QZ: Required<Namespace>;

const RUNS = 25;
/** A minute's ticks in one go: the first of them walks through the samples for all. */
const TICKS = 12;
const LIMIT_MS = 1;

/** None of them ever holds, so all are checked at every tick. */
function rulesOf({ assets }: Diary): StoredAlertRule[] {
  const fields = assets.flatMap(({ id: asset }) => [
    { type: 'price', asset, cond: 'above', value: 1e9 } as const,
    { type: 'assetDay', asset, value: 1e9 } as const,
    ...[60, 1440].map((window) => ({ type: 'jump', target: 'asset', asset, window, value: 99 }) as const),
  ]);
  return fields.map((own, i) => Object.assign({ id: `r${i}`, enabled: true, repeat: 'each' } as const, own));
}

/** In the page: a day goes by with a tick a minute, and then minutes with all their ticks. Answers a tick's time in each. */
async function minutes({ doc, runs, ticks }: { doc: Diary; runs: number; ticks: number }): Promise<number[]> {
  const { alerts, app, engine, store } = QZ;
  app.paused = true;
  engine.set(doc);
  alerts.sample(null);
  await store.loadBig('qz-jump');
  const times: number[] = [];
  let now = Date.now();
  Date.now = () => now;
  // Writing them, once in two minutes, is measured apart.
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

await inPage(async (open) => {
  const doc = longHistory();
  doc.alerts = rulesOf(doc);
  const [writing = NaN, ...times] = await (await open()).evaluate(minutes, { doc, runs: RUNS, ticks: TICKS });
  report(`${doc.alerts.length} alerts in a tick`, times, { limit: LIMIT_MS });
  report('a day of their samples written', [writing]);
});
