/** How long the app's scripts run before the first screen stands. */
import type { BrowserContext, Page } from 'playwright-core';
import type { Diary } from '../../src/diary/types';
import { sum } from '../../src/foundation/lists';
import type { Namespace } from '../../src/foundation/qz';
import { addDays, diffDays, dayNow } from '../../src/foundation/time/days';
import { DAY } from '../../src/foundation/time/durations';
import { longHistory } from '../history';
import { measured } from '../measure';
import { inPage } from '../page';
import { traced, type TraceEvent, within } from '../trace';

declare const QZ: Required<Namespace>;

const RUNS = 7;
const LIMIT_MS = 300;
const FIRST_SCREEN = 'first-screen';
/** The browser's own sum of script time leaves out whatever follows an `await`, which is most of a start. */
const SCRIPTS = new Set(['EvaluateScript', 'v8.evaluateModule', 'FunctionCall', 'RunMicrotasks']);
const LAYOUT = new Set(['Layout', 'UpdateLayoutTree']);

/** In the page. */
function markFirstScreen(mark: string): void {
  const watch = new MutationObserver(() => {
    if (!document.querySelector('#view[data-view] > *')) return;
    watch.disconnect();
    performance.mark(mark);
  });
  watch.observe(document, { childList: true, subtree: true });
}

const outermost = (events: TraceEvent[]): TraceEvent[] =>
  events.filter((event, place) => !events.slice(0, place).some((before) => within(before, event)));

/** In a new tab, with nothing fetched or compiled before. The task that writes the screen counts whole. */
async function timeStart(context: BrowserContext, address: string): Promise<number> {
  const page = await context.newPage();
  await page.addInitScript(markFirstScreen, FIRST_SCREEN);
  const session = await context.newCDPSession(page);
  await session.send('Network.clearBrowserCache');
  const { events, marked } = await traced(session, FIRST_SCREEN, async () => {
    await page.goto(address, { waitUntil: 'commit' });
    await page.waitForSelector('#view[data-view]');
  });
  await page.close();
  const scripts = outermost(events.filter(({ name, ts }) => SCRIPTS.has(name) && ts < marked));
  const layout = outermost(
    events.filter((event) => LAYOUT.has(event.name) && scripts.some((one) => within(one, event))),
  );
  return (sum(scripts, ({ tdur }) => tdur) - sum(layout, ({ tdur }) => tdur)) / 1000;
}

/** Of a device that holds what this page holds. */
async function measureStart(name: string, first: Page): Promise<void> {
  const context = first.context();
  const address = new URL(first.url()).origin;
  await first.close();
  const times: number[] = [];
  for (let run = 0; run < RUNS; run++) times.push(await timeStart(context, address));
  await context.close();
  times.sort((a, b) => a - b);
  measured.push({ name, usual: times[RUNS >> 1] ?? 0, worst: times.at(-1) ?? 0, runs: RUNS, limit: LIMIT_MS });
}

/** Closed up to yesterday; as much as a browser's storage has room for. */
function fiveYears(): Diary {
  const doc = longHistory();
  const days = doc.days.slice(-1825);
  const first = days[0]?.d ?? '';
  const by = diffDays(days.at(-1)?.d ?? first, dayNow()) - 1;
  const ops = doc.ops.filter(({ d }) => d >= first).map((op) => ({ ...op, d: addDays(op.d, by), t: op.t + by * DAY }));
  // What a version does once is done.
  const seen = Object.fromEntries(
    ['autumnIntro', 'spbIntro', 'fbIntro', 'wsIntro', 'preloadSeen'].map((key) => [key, '5.0.0']),
  );
  Object.assign(doc.settings, seen);
  return { ...doc, days: days.map((day) => ({ ...day, d: addDays(day.d, by) })), ops };
}

await inPage(async (open) => {
  await measureStart('scripts before the first screen', await open({}, { city: true }));
  const page = await open({}, { city: true });
  await page.evaluate((doc) => {
    QZ.engine.set(doc);
    return QZ.app.afterDataChange();
  }, fiveYears());
  await measureStart('the same with five years of history', page);
});
