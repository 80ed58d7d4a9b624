/** What the scene themes are measured by: the script time of a bake, and the memory after many changes. */
import type { Page } from 'playwright-core';
import { measured } from './measure';
import { scriptTime } from './page';

declare const canvases: WeakRef<HTMLCanvasElement>[];

const BAKE_MS = 50;
const BAKES = 5;
const WARM_UP = 25;
const CHANGES = 100;
const TABS = ['overview', 'portfolio', 'assets', 'analytics', 'operations'];
const MORE_MEMORY = 1.15;

/** Runs in the page. A canvas's pixels lie outside the scripts' heap, so they are counted apart. */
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

/** With motion off, a change is one bake and one frame. */
export async function standStill(page: Page): Promise<void> {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.context().addInitScript(countCanvases);
  await page.reload();
  await page.waitForFunction(() => document.querySelector('#view[data-view]') && !document.querySelector('#splash'));
}

/** `preview` runs in the page, with two moods in turn. */
export async function measureBakes(page: Page, name: string, preview: (mood: string) => unknown): Promise<void> {
  const times: number[] = [];
  for (let bake = 0; bake < BAKES; bake++) {
    const before = await scriptTime(page);
    await page.evaluate(preview, bake % 2 ? 'gold' : 'sun');
    times.push((await scriptTime(page)) - before);
  }
  times.sort((a, b) => a - b);
  const [usual = 0, worst = 0] = [times[BAKES >> 1], times.at(-1)];
  measured.push({ name: `${name}, a bake and its frame`, usual, worst, runs: BAKES, limit: BAKE_MS });
}

/** Fails if the memory grows. `show` opens a tab in a mood; `turn` counts so that every tab meets every mood. */
export async function holdMemory(page: Page, show: (tab: string, turn: number) => Promise<unknown>): Promise<void> {
  const session = await page.context().newCDPSession(page);
  async function bytesAfter(changes: number): Promise<number> {
    for (let change = 0; change < changes; change++)
      await show(TABS[change % TABS.length] ?? '', change + Math.floor(change / TABS.length));
    await session.send('HeapProfiler.collectGarbage');
    const pixels = await page.evaluate(() =>
      canvases.reduce((sum, each) => sum + (each.deref()?.width ?? 0) * (each.deref()?.height ?? 0), 0),
    );
    return (await session.send('Runtime.getHeapUsage')).usedSize + 4 * pixels;
  }
  const [before, after] = [await bytesAfter(WARM_UP), await bytesAfter(CHANGES)];
  const [first, last] = [before, after].map((bytes) => (bytes / 2 ** 20).toFixed(1));
  const told = `Heap and canvases: ${first} MB, and ${last} MB after ${CHANGES} changes of mood and tab`;
  if (after > MORE_MEMORY * before) throw new Error(told);
  console.log(told);
}
