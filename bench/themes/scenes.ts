/**
 * Measures themes with a painted scene: the script time of drawing the background, the longest task of the first
 * drawing, and the memory after many changes.
 */
import type { Page } from 'playwright-core';
import { reportTimes } from '../measure';
import { getScriptTime } from '../built-page';

declare const canvases: WeakRef<HTMLCanvasElement>[];
declare const bitmaps: ImageBitmap[];

interface Traced {
  name: string;
  tid: number;
  pid: number;
  /** The processor time that the event took, in microseconds. */
  tdur?: number;
  args?: { name?: string };
}

const BAKE_MS = 50;
/**
 * The limit for the longest task while a background is drawn for the first time. The task includes the browser's
 * painting, which is slow without a graphics card.
 */
const FIRST_BAKE_MS = 150;
const BAKES = 5;
const WARM_UP = 25;
const CHANGES = 100;
const TABS = ['overview', 'portfolio', 'assets', 'analytics', 'operations'];
const MAX_MEMORY_GROWTH = 1.15;

/**
 * Runs in the page and records every canvas in the global `canvases`, because the script heap doesn't include the
 * memory of their pixels.
 */
function countCanvases(): void {
  const made: WeakRef<HTMLCanvasElement>[] = [];
  const { getContext } = HTMLCanvasElement.prototype;
  Object.assign(globalThis, { canvases: made });
  Object.assign(HTMLCanvasElement.prototype, {
    getContext(this: HTMLCanvasElement, ...given: unknown[]): unknown {
      if (!made.some((each) => each.deref() === this)) made.push(new WeakRef(this));
      return Reflect.apply(getContext, this, given);
    },
  });
}

/**
 * Runs in the page and records every image bitmap in the global `bitmaps`. A bitmap that was dropped without `close()`
 * keeps its size and still counts.
 */
function countBitmaps(): void {
  const made: ImageBitmap[] = [];
  const real = createImageBitmap;
  Object.assign(globalThis, {
    bitmaps: made,
    async createImageBitmap(...given: Parameters<typeof real>) {
      const bitmap = await real(...given);
      made.push(bitmap);
      return bitmap;
    },
  });
}

/**
 * Reloads the page without animations, so that each change draws the background and one frame. The reloaded page also
 * records its canvases and bitmaps for `checkMemory`.
 */
export async function turnAnimationsOff(page: Page): Promise<void> {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.context().addInitScript(countCanvases);
  await page.context().addInitScript(countBitmaps);
  await page.reload();
  await page.waitForFunction(() => document.querySelector('#view[data-view]') && !document.querySelector('#splash'));
}

/**
 * Measures the script time for drawing the background, alternating between two moods. `preview` runs in the page and
 * shows the given mood.
 */
export async function measureBackgrounds(page: Page, name: string, preview: (mood: string) => unknown): Promise<void> {
  const times: number[] = [];
  for (let bake = 0; bake < BAKES; bake++) {
    const before = await getScriptTime(page);
    await page.evaluate(preview, bake % 2 ? 'gold' : 'sun');
    times.push((await getScriptTime(page)) - before);
  }
  reportTimes(`${name}, a bake and its frame`, times, { limit: BAKE_MS });
}

/** Returns the processor time of the longest task on the page's main thread during `work`, in milliseconds. */
async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser();
  await browser?.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] });
  await work();
  // The picture is only painted with the next frame, so the recording continues until then.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
  const { traceEvents } = JSON.parse(String(await browser?.stopTracing())) as { traceEvents: Traced[] };
  const threads = traceEvents.filter(({ args }) => args?.name === 'CrRendererMain');
  const tasks = traceEvents.filter(
    ({ name, pid, tid }) => name === 'RunTask' && threads.some((main) => main.pid === pid && main.tid === tid),
  );
  if (!tasks.length) throw new Error('the trace holds no task of the page');
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
}

/**
 * Measures the longest task while a background is drawn for the first time. Each of `visits` must show a background
 * that the page hasn't drawn yet, and wait until it is drawn.
 */
export async function measureFirstBackgrounds(
  page: Page,
  name: string,
  visits: (() => Promise<unknown>)[],
): Promise<void> {
  const times: number[] = [];
  for (const visit of visits) times.push(await longestTask(page, visit));
  reportTimes(`${name}, the longest task of a first bake`, times, { limit: FIRST_BAKE_MS });
}

/**
 * Throws if the page's memory grows by more than 15 % over a hundred changes of tab and mood. `show` opens the tab and
 * chooses the mood by `turn`, a number that increases so that every tab is shown in every mood.
 */
export async function checkMemory(page: Page, show: (tab: string, turn: number) => Promise<unknown>): Promise<void> {
  const session = await page.context().newCDPSession(page);
  async function bytesAfter(changes: number): Promise<number> {
    for (let change = 0; change < changes; change++)
      await show(TABS[change % TABS.length] ?? '', change + Math.floor(change / TABS.length));
    await session.send('HeapProfiler.collectGarbage');
    const pixels = await page.evaluate(() =>
      [...canvases.map((each) => each.deref()), ...bitmaps].reduce(
        (sum, each) => sum + (each ? each.width * each.height : 0),
        0,
      ),
    );
    return (await session.send('Runtime.getHeapUsage')).usedSize + 4 * pixels;
  }
  const [before, after] = [await bytesAfter(WARM_UP), await bytesAfter(CHANGES)];
  const [first, last] = [before, after].map((bytes) => (bytes / 2 ** 20).toFixed(1));
  const told = `Heap, canvases and bitmaps: ${first} MB, and ${last} MB after ${CHANGES} changes of mood and tab`;
  if (after > MAX_MEMORY_GROWTH * before) throw new Error(told);
  console.log(told);
}
