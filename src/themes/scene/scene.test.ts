/*
 * Tests the parts from which scenes are built: random numbers, the timing of bakes, the loading of
 * pictures, sparks and text colours. Time is passed in as plain numbers, and a stubbed `Image`
 * stands in for the network, so no test waits for a clock or a file. The text colour tests at the
 * end share `LOOKS` and measure the contrast themselves instead of relying on the returned haze.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createPictureCache } from './picture-cache';
import { parseHexColour, mixColours, type Rgb } from './colours';
import { chooseTextColours, darkenColouredText, type TextColours, type ColourMode, getLuminance } from './text-colours';
import { createBakeScheduler } from './bake-scheduler';
import { createSeededRandom } from './seeded-random';
import { addSparkRing, type Fireworks, type Spark, stepSparks } from './sparks';

afterEach(() => vi.unstubAllGlobals());

test('the seeded random generator gives fixed numbers, also for large seeds, and treats the seed 0 as 1', () => {
  // Multiplying by 2 ** 32 undoes the generator's division and shows its whole state: 1 ×
  // 1,664,525 + 1,013,904,223 = 1,015,568,748.
  expect(createSeededRandom(0)() * 2 ** 32).toBe(1_015_568_748);
  expect(createSeededRandom(2 ** 32 - 1)() * 2 ** 32).toBe(1_012_239_698);
});

test('a scene is baked at once, then for a changed key only after a wait, unless `hurry` was called', () => {
  const [oven, bake] = [createBakeScheduler(), vi.fn<() => void>()];
  // The array's calls run from left to right, so `dueAt` is asked while "b" waits: the bake at 0
  // blocks the next one until 1500.
  expect([oven.check(0, 'a', bake), oven.check(100, 'b', bake), oven.dueAt()]).toEqual([true, false, 1500]);
  expect([oven.check(1500, 'b', bake), oven.check(9000, 'b', bake), oven.dueAt()]).toEqual([true, false, null]);
  oven.check(9001, 'c', bake);
  oven.hurry();
  oven.check(9002, 'd', bake);
  // The four are "a", "b", "c" and "d"; "d" comes only 1 ms after "c" and is baked because of
  // `hurry`.
  expect(bake).toHaveBeenCalledTimes(4);
});

// 980 is the smallest width that gets large pictures. The pattern /hd/ fails only the large copy,
// while /a/ fails both.
test.each([
  { width: 980, missing: /^$/, standing: 'ready', asked: ['x/hd/a.webp'] },
  { width: 979, missing: /^$/, standing: 'ready', asked: ['x/a.webp'] },
  { width: 980, missing: /hd/, standing: 'ready', asked: ['x/hd/a.webp', 'x/a.webp'] },
  { width: 980, missing: /a/, standing: 'failed', asked: ['x/hd/a.webp', 'x/a.webp'] },
])('at $width px, with files like $missing missing, a picture is $standing and isn’t requested again', async (each) => {
  const asked: string[] = [];
  class Picture extends EventTarget {
    set src(path: string) {
      asked.push(path);
      // The event must come later than the assignment: the loader sets `src` before its entry
      // exists, and the test first expects "loading".
      queueMicrotask(() => this.dispatchEvent(new Event(each.missing.test(path) ? 'error' : 'load')));
    }
  }
  vi.stubGlobal('Image', Picture);
  vi.stubGlobal('innerWidth', each.width);
  const album = createPictureCache('x');
  expect([album.getLoadingState(['a']), album.get('a')]).toEqual(['loading', null]);
  await album.waitUntilSettled(['a']);
  expect([album.getLoadingState(['a']), album.get('a') !== null]).toEqual([each.standing, each.standing === 'ready']);
  expect(asked).toEqual(each.asked);
});

test('new sparks replace the oldest ones, and all disappear in the end', () => {
  const kind: Fireworks = { count: 46, most: 100, speed: [60, 120], gravity: 60 };
  const sparks: Spark[] = [];
  for (const x of [1, 2, 3])
    addSparkRing(sparks, kind, createSeededRandom(x), x, 0, [parseHexColour('#ff0000'), parseHexColour('#ffffff')]);
  // Three rings make 138 sparks, 38 over the limit, so the first ring keeps 46 − 38 = 8. Each
  // ring's x tells them apart.
  expect([1, 2, 3].map((from) => sparks.filter(({ x }) => x === from).length)).toEqual([8, 46, 46]);
  // Sparks live from 1.1 to 1.7 seconds, and both calls age the same objects: all burn at 1 s,
  // none at 1.8 s.
  expect([stepSparks(sparks, kind, 1).length, stepSparks(sparks, kind, 0.8).length]).toEqual([100, 0]);
});

const inks = (text: string, text2: string, gain: string, loss: string, scrim: string): TextColours => ({
  text: parseHexColour(text),
  text2: parseHexColour(text2),
  'pos-text': parseHexColour(gain),
  'neg-text': parseHexColour(loss),
  scrim: parseHexColour(scrim),
});
const LOOKS = {
  dark: inks('#f5efe3', '#bdc5d2', '#5ccba8', '#f67f76', '#0b121e'),
  light: inks('#182436', '#46536a', '#096c52', '#af3127', '#eeefe9'),
};

test.each<[string, string[], ColourMode, ColourMode]>([
  ['a night in the light look', ['#060a14', '#151d33'], 'light', 'dark'],
  ['noon in the dark look, with a tower', ['#8fadd0', '#dce5ee', '#7a6a48'], 'dark', 'light'],
  ['a night with the sun’s disc', ['#0b1222', '#0b1222', '#151d33', '#fff6d6'], 'dark', 'dark'],
])('%s has text colours with enough contrast to the sky, and no more haze than they need', (_, sky, own, wanted) => {
  const behind = sky.map(parseHexColour);
  const { look, haze } = chooseTextColours(LOOKS, { head: behind, total: behind }, own);
  const { scrim, ...written } = LOOKS[look];
  // Returns the lowest contrast of any text colour with any sky colour under haze of this opacity.
  function weakest(strength: number): number {
    const ratio = (ink: Rgb, ground: Rgb): number => {
      const [a, b] = [getLuminance(...ink) + 0.05, getLuminance(...mixColours(ground, scrim, strength)) + 0.05];
      return Math.max(a / b, b / a);
    };
    return Math.min(...Object.values(written).flatMap((ink) => behind.map((ground) => ratio(ink, ground))));
  }
  expect(look).toBe(wanted);
  expect(weakest(haze)).toBeGreaterThanOrEqual(4.5);
  // Haze grows in steps of 0.04, so three steps less must miss 4.5; one step might not, because
  // the search aims at 4.8.
  expect(haze === 0 || weakest(haze - 0.12) < 4.5).toBe(true);
});

test('at noon more than half of the sky’s blue remains behind the darkened text colours', () => {
  const sky = ['#6c8fbc', '#afc3d8'].map(parseHexColour);
  const { haze } = chooseTextColours(
    { ...LOOKS, light: darkenColouredText(LOOKS.light) },
    { head: sky, total: sky },
    'light',
  );
  expect(haze).toBeLessThan(0.5);
});
