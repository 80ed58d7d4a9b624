/** What a bake of the city costs, and that a hundred changes of mood and tab leave nothing behind. */
import type { Namespace } from '../src/foundation/qz';
import { MODES } from '../src/themes/mood/moods';
import { WALLS } from '../src/themes/petersburg/walls';
import { measured } from './measure';
import { inPage, scriptTime } from './page';

declare const QZ: Required<Namespace>;
declare const canvases: WeakRef<HTMLCanvasElement>[];

const BAKE_MS = 50;
const CHANGES = 100;
const TABS = ['overview', 'portfolio', 'assets', 'analytics', 'operations'];
const MORE_MEMORY = 1.15;

/** Runs in the page. A canvas's pixels lie outside the scripts' heap, so they are counted apart. */
function countCanvases(): void {
  // Weak references let the browser free a canvas that the page has dropped, so the counting
  // itself doesn't hold on to memory.
  const made: WeakRef<HTMLCanvasElement>[] = [];
  const { getContext } = HTMLCanvasElement.prototype;
  Object.assign(globalThis, { canvases: made });
  Object.assign(HTMLCanvasElement.prototype, {
    getContext(this: HTMLCanvasElement, ...given: unknown[]): unknown {
      // A canvas can be asked for its context many times but must be counted once. A freed one
      // gives undefined here and matches nothing.
      if (!made.some((each) => each.deref() === this)) made.push(new WeakRef(this));
      return Reflect.apply(getContext, this, given);
    },
  });
}

await inPage(async (open) => {
  const page = await open({}, { city: true });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // The script only takes effect when a page loads, hence the reload after it.
  await page.context().addInitScript(countCanvases);
  await page.reload();
  await page.waitForFunction(() => document.querySelector('#spb-back') && !document.querySelector('#splash'));

  async function tune(settings: object): Promise<void> {
    await page.evaluate((chosen) => (Object.assign(QZ.spb.cfg(), chosen), QZ.spb.apply()), settings);
    await page.waitForFunction(() => QZ.spb.ready3d());
  }

  // A white night blends two pictures, and a golden day has the sun and the most tints.
  for (const [wall] of WALLS) {
    await tune({ wall, perTab: false, time: 'white', src: 'fixed', fixed: 'gold' });
    const times: number[] = [];
    // `tune` has just set 'gold', so even the first 'sun' is a change, and no mood follows itself.
    for (const fixed of ['sun', 'gold', 'sun', 'gold', 'sun']) {
      const before = await scriptTime(page);
      await page.evaluate(
        (mood) => new Promise((done) => setTimeout(() => done(QZ.spb.preview(mood as string)))),
        fixed,
      );
      times.push((await scriptTime(page)) - before);
    }
    times.sort((a, b) => a - b);
    // Five sorted times: index 2 is the median and index 4 the slowest.
    const [usual = 0, worst = 0] = [times[2], times[4]];
    measured.push({ name: `${wall}, a bake and its frame`, usual, worst, runs: times.length, limit: BAKE_MS });
  }

  const session = await page.context().newCDPSession(page);
  async function bytesAfter(changes: number): Promise<number> {
    for (let change = 0; change < changes; change++) {
      await page.evaluate((tab) => (QZ.spb.preview(null), QZ.app.go(tab)), TABS[change % TABS.length] ?? '');
      // Each round of five tabs shifts the moods by one more: change 4 takes mood 4, but change 5
      // takes mood 6, before the remainder. Without the shift, five moods would pair each tab with
      // the same mood forever.
      await tune({ perTab: true, fixed: MODES[(change + Math.floor(change / TABS.length)) % MODES.length] });
    }
    // Garbage is collected before both readings, so that only what is still held counts.
    await session.send('HeapProfiler.collectGarbage');
    const pixels = await page.evaluate(() =>
      canvases.reduce((sum, each) => sum + (each.deref()?.width ?? 0) * (each.deref()?.height ?? 0), 0),
    );
    // A canvas pixel takes four bytes, one each for red, green, blue and alpha.
    return (await session.send('Runtime.getHeapUsage')).usedSize + 4 * pixels;
  }
  // The order matters: the first 25 changes fill what the page keeps for good, and the 100 after
  // them should add little. From 100 MB, up to 115 MB passes.
  const [before, after] = [await bytesAfter(25), await bytesAfter(CHANGES)];
  const [first, last] = [before, after].map((bytes) => (bytes / 2 ** 20).toFixed(1));
  const told = `Heap and canvases: ${first} MB, and ${last} MB after ${CHANGES} changes of mood and tab`;
  if (after > MORE_MEMORY * before) throw new Error(told);
  console.log(told);
});
