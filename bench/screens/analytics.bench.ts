/**
 * The processor time to open the analytics screen of a ten-year diary with 50 assets right after a change, when nothing
 * is cached. Measures the task that draws the first cards, and the longest task while the other cards are drawn.
 * Painting the canvases is left out, since it depends on the graphics card.
 */
import type { CDPSession, Page } from 'playwright-core';
import { sum } from '../../src/foundation/lists';
import type { Namespace } from '../../src/foundation/qz';
import { createLongHistory, moveHistoryToYesterday } from '../long-history';
import { reportTimes } from '../measure';
import { runInBuiltPage } from '../built-page';
import { recordTrace, isWithin } from '../trace';

declare const QZ: Required<Namespace>;

const RUNS = 5;
const SETTLE_MS = 5000;
const OPENING_MARK = 'analytics-opened';
const everything = { periodAnalytics: 'ALL', pnlTf: 'W', catsMode: 'assets', catsSumOpen: true };
const CASES = [
  ['a year', {}],
  ['all days and assets', everything],
] as const;

/**
 * Runs in the page: opens the analytics screen and waits until all cards are drawn. Sets the performance mark `mark`
 * just before.
 */
async function openAnalytics(mark: string): Promise<void> {
  await new Promise((done) => setTimeout(done));
  performance.mark(mark);
  QZ.app.go('analytics');
  do await new Promise((done) => setTimeout(done, 100));
  while (document.querySelector('.an-body.waiting'));
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
}

/**
 * Opens the analytics screen and returns the processor time of each task on the page's main thread, in milliseconds.
 * The first task is the one that opens the screen.
 */
async function measureOpeningTasks(page: Page, session: CDPSession): Promise<number[]> {
  const { events, marked } = await recordTrace(session, OPENING_MARK, () => page.evaluate(openAnalytics, OPENING_MARK));
  const commits = events.filter(({ name }) => name === 'Commit');
  return events
    .filter(({ name, ts, dur = 0 }) => name === 'RunTask' && ts + dur >= marked)
    .map((task) => {
      const painting = commits.filter((commit) => isWithin(task, commit));
      return ((task.tdur ?? 0) - sum(painting, (commit) => commit.tdur)) / 1000;
    });
}

await runInBuiltPage(async (open) => {
  const page = await open();
  // This pause lets the requests and the drawing of the app's start finish, because they aren't part of the
  // measurement.
  await page.waitForTimeout(SETTLE_MS);
  const session = await page.context().newCDPSession(page);
  await page.evaluate((doc) => {
    QZ.app.paused = true;
    QZ.engine.set(doc);
  }, moveHistoryToYesterday(createLongHistory()));

  for (const [name, settings] of CASES) {
    const [first, longest]: [number[], number[]] = [[], []];
    for (let run = 0; run < RUNS; run++) {
      await page.evaluate((chosen) => {
        QZ.app.go('operations');
        Object.assign(QZ.engine.get()?.settings ?? {}, chosen);
        QZ.engine.rebuild();
        QZ.app.refreshLive();
      }, settings);
      // This pause lets the work that follows the rebuild finish, because it isn't part of the measurement.
      await page.waitForTimeout(500);
      await session.send('HeapProfiler.collectGarbage');
      const [opening = Infinity, ...rest] = await measureOpeningTasks(page, session);
      first.push(opening);
      longest.push(Math.max(...rest));
    }
    reportTimes(`analytics, ${name}: first cards`, first, { limit: 100 });
    reportTimes(`analytics, ${name}: longest block`, longest, { limit: 50 });
  }
});
