/** How long the app's scripts run before the first screen stands. */
import type { Page } from 'playwright-core';
import type { Diary } from '../../src/diary/types';
import { addDays, diffDays, today } from '../../src/foundation/time/days';
import { DAY } from '../../src/foundation/time/durations';
import { longHistory } from '../history';
import { measured } from '../measure';
import { inPage, scriptTime } from '../page';

const RUNS = 7;
const LIMIT_MS = 300;

async function measureStart(name: string, open: () => Promise<Page>, limit: number): Promise<void> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const page = await open();
    times.push(await scriptTime(page));
    await page.context().close();
  }
  times.sort((a, b) => a - b);
  measured.push({ name, usual: times[RUNS >> 1] ?? 0, worst: times.at(-1) ?? 0, runs: RUNS, limit });
}

/** Closed up to yesterday; as much as a browser's storage has room for. */
function fiveYears(): Diary {
  const doc = longHistory();
  const days = doc.days.slice(-1825);
  const first = days[0]?.d ?? '';
  const by = diffDays(days.at(-1)?.d ?? first, today()) - 1;
  const ops = doc.ops.filter(({ d }) => d >= first).map((op) => ({ ...op, d: addDays(op.d, by), t: op.t + by * DAY }));
  // What a version does once is done.
  const seen = Object.fromEntries(
    ['autumnIntro', 'spbIntro', 'fbIntro', 'wsIntro', 'preloadSeen'].map((key) => [key, '5.0.0']),
  );
  Object.assign(doc.settings, seen);
  return { ...doc, days: days.map((day) => ({ ...day, d: addDays(day.d, by) })), ops };
}

await inPage(async (open) => {
  await measureStart('scripts before the first screen', () => open({}, { city: true }), LIMIT_MS);
  const storage = { 'qz-diary-db': fiveYears() };
  await measureStart('the same with five years of history', () => open(storage, { city: true }), LIMIT_MS);
});
