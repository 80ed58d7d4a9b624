/**
 * The longest task on the page's main thread after an operation is added to a ten-year diary with 50 assets. Also the
 * longest task when the live values are saved, which happens every minute, and when the portfolio's candles are
 * computed anew. Painting is left out, since it depends on the graphics card.
 */
import type { CDPSession, Page } from 'playwright-core';
import type { Day } from '../../src/diary/types';
import { sum } from '../../src/foundation/lists';
import type { Namespace } from '../../src/foundation/qz';
import { getToday, addDays } from '../../src/foundation/time/days';
import { createLongHistory, moveHistoryToYesterday } from '../long-history';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';
import { recordTrace, isWithin } from '../trace';

declare const QZ: Required<Namespace>;

const RUNS = 9;
/** How long to wait after the start, until the app has loaded and drawn everything. */
const SETTLE_MS = 10_000;
/**
 * How long to record after an operation is added, until the app has finished all the work that the operation causes.
 */
const FOLLOW_MS = 3000;
const LIMIT_MS = 50;
const BEGUN = 'begun';

interface Job {
  mark: string;
  followMs: number;
  /**
   * What is measured: saving the live values, computing the portfolio's candles, or adding an operation on this day.
   */
  what: 'values' | 'candles' | Day;
}

/**
 * Runs in the page: sets the performance mark `mark`, does the job and waits `followMs` for the work that the job
 * causes.
 */
async function runJob({ mark, followMs, what }: Job): Promise<void> {
  if (what === 'candles') QZ.engine.rebuild();
  await new Promise((done) => setTimeout(done));
  performance.mark(mark);
  if (what === 'values') QZ.store.save(0, true);
  else if (what === 'candles') await QZ.series.portfolio('1D');
  else {
    const op = { d: what, type: 'buy', asset: 'C3', qty: 1, price: 10, fund: 'USDT', fee: 0.1 } as const;
    // The entry form does the same check before it adds an operation, so this check is part of the measured time.
    QZ.engine.shortfallsWith({ ...op, id: '', t: Date.now() }, true);
    await new Promise((done) => setTimeout(done));
    QZ.engine.addOp(op);
    await QZ.app.afterDataChange();
  }
  await new Promise((done) => setTimeout(done, followMs));
}

/** Runs the job and returns the processor time in milliseconds of the longest task since the job began. */
async function measureLongestTask(page: Page, session: CDPSession, job: Job): Promise<number> {
  const { events, marked } = await recordTrace(session, job.mark, () => page.evaluate(runJob, job));
  const commits = events.filter(({ name }) => name === 'Commit');
  const tasks = events.filter(({ name, ts, dur = 0 }) => name === 'RunTask' && ts + dur >= marked);
  const worked = tasks.map((task) => {
    const painting = commits.filter((commit) => isWithin(task, commit));
    return (task.tdur ?? 0) - sum(painting, ({ tdur }) => tdur);
  });
  return Math.max(...worked) / 1000;
}

await runInBuiltPage(async (open) => {
  const first = await open();
  await first.evaluate(async (doc) => {
    QZ.engine.set(doc);
    await QZ.app.afterDataChange();
  }, moveHistoryToYesterday(createLongHistory()));
  const address = first.url();
  const context = first.context();
  await first.close();

  const page = await context.newPage();
  await page.goto(address);
  await page.waitForSelector('#view[data-view]');
  await page.waitForTimeout(SETTLE_MS);
  const session = await context.newCDPSession(page);
  for (const [name, what, followMs] of [
    ['an entry of today', getToday(), FOLLOW_MS],
    ['an entry of five years ago', addDays(getToday(), -5 * 365), FOLLOW_MS],
    ['live values saved', 'values', 100],
    ['all candles of the portfolio', 'candles', 100],
  ] as const) {
    const times: number[] = [];
    for (let i = 0; i < RUNS; i++) times.push(await measureLongestTask(page, session, { mark: BEGUN, followMs, what }));
    reportTimes(`${name}: longest block`, times, { limit: LIMIT_MS });
  }
});
