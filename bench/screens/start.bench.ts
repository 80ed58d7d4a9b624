/**
 * The script time until the first screen appears: without a diary, with a month of history and with ten years. The
 * limit for ten years depends on the time to parse and compute the diary, which is measured separately.
 */
import type { BrowserContext, Page } from 'playwright-core';
import { sum } from '../../src/foundation/lists';
import type { Namespace } from '../../src/foundation/qz';
import { addDays, getToday } from '../../src/foundation/time/days';
import { createLongHistory, moveHistoryToYesterday } from '../long-history';
import { reportTimes } from '../measure';
import { runInBuiltPage, getScriptTime } from '../built-page';
import { recordTrace, type TraceEvent, isWithin } from '../trace';

declare const QZ: Required<Namespace>;

const RUNS = 7;
const LIMIT_MS = 300;
/**
 * A start with ten years of history may take longer than one with a month. The extra time may be at most this multiple
 * of the time for parsing and computing the ten-year diary.
 */
const MAX_TIMES_PARSING = 1.3;
const FIRST_SCREEN = 'first-screen';
/**
 * The trace events whose durations add up to the script time. The browser's own metric isn't used, because it leaves
 * out code after an `await`.
 */
const SCRIPTS = new Set(['EvaluateScript', 'v8.evaluateModule', 'FunctionCall', 'RunMicrotasks']);
const LAYOUT = new Set(['Layout', 'UpdateLayoutTree']);

/** Runs in the page. */
function markFirstScreen(mark: string): void {
  const watch = new MutationObserver(() => {
    if (!document.querySelector('#view[data-view] > *')) return;
    watch.disconnect();
    performance.mark(mark);
  });
  watch.observe(document, { childList: true, subtree: true });
}

const withoutNested = (events: TraceEvent[]): TraceEvent[] =>
  events.filter((event, place) => !events.slice(0, place).some((before) => isWithin(before, event)));

/**
 * Starts the app in a new tab with an empty cache and returns the script time until the first screen appears, in
 * milliseconds. The task that draws the first screen is included as a whole.
 */
async function timeStart(context: BrowserContext, address: string): Promise<number> {
  const page = await context.newPage();
  await page.addInitScript(markFirstScreen, FIRST_SCREEN);
  const session = await context.newCDPSession(page);
  await session.send('Network.clearBrowserCache');
  const { events, marked } = await recordTrace(session, FIRST_SCREEN, async () => {
    await page.goto(address, { waitUntil: 'commit' });
    await page.waitForSelector('#view[data-view]');
  });
  await page.close();
  const scripts = withoutNested(events.filter(({ name, ts }) => SCRIPTS.has(name) && ts < marked));
  const layout = withoutNested(
    events.filter((event) => LAYOUT.has(event.name) && scripts.some((one) => isWithin(one, event))),
  );
  return (sum(scripts, ({ tdur }) => tdur) - sum(layout, ({ tdur }) => tdur)) / 1000;
}

/**
 * Closes the given page, starts the app several times with the data that the page has stored, and returns the script
 * time of each start.
 */
async function measureStarts(first: Page): Promise<number[]> {
  const context = first.context();
  const address = new URL(first.url()).origin;
  await first.close();
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) times.push(await timeStart(context, address));
  await context.close();
  return times;
}

const doc = moveHistoryToYesterday(createLongHistory());
// The introductions that each version shows once are marked as shown.
for (const key of ['autumnIntro', 'spbIntro', 'fbIntro', 'wsIntro', 'preloadSeen'])
  Object.assign(doc.settings, { [key]: '5.0.0' });
const file = JSON.stringify(doc);
const lastMonth = addDays(getToday(), -30);
const since = ({ d }: { d: string }): boolean => d >= lastMonth;
const oneMonthFile = JSON.stringify({ ...doc, days: doc.days.filter(since), ops: doc.ops.filter(since) });

/**
 * Runs in the page: parses a diary and computes its figures. This happens in a task of its own, because the browser's
 * metric for script time would otherwise leave it out.
 */
function readAndDerive(text: string): Promise<void> {
  return new Promise((done) => {
    setTimeout(() => {
      QZ.engine.set(JSON.parse(text));
      setTimeout(done);
    });
  });
}

await runInBuiltPage(async (open) => {
  const withDiary = async (text: string): Promise<number[]> => {
    const page = await open({}, { city: true });
    await page.evaluate((text) => {
      QZ.engine.set(JSON.parse(text));
      return QZ.app.afterDataChange();
    }, text);
    return measureStarts(page);
  };
  reportTimes('scripts before the first screen', await measureStarts(await open({}, { city: true })), {
    limit: LIMIT_MS,
  });
  const month = reportTimes('the same with a month of history', await withDiary(oneMonthFile));

  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    const page = await open();
    await page.evaluate(() => (QZ.app.paused = true));
    const before = await getScriptTime(page);
    await page.evaluate(readAndDerive, file);
    times.push((await getScriptTime(page)) - before);
    await page.context().close();
  }
  const years = reportTimes('ten years read and derived', times);
  reportTimes('the same start with ten years', await withDiary(file), { limitHere: month + MAX_TIMES_PARSING * years });
});
