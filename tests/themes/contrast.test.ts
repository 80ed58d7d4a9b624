/** Text that stands on the place itself, measured against the pixels that really lie behind it. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { MODES } from '../../src/themes/mood/moods';
import { open } from '../browser';
import { invest, LIVING, type LivingSkin, tune, wear } from './skins';

declare const QZ: Required<Namespace>;

interface Patch {
  what: string;
  box: readonly [x: number, y: number, width: number, height: number];
  inks: string[];
}

const WINDOWS = [
  { width: 1440, height: 900 },
  { width: 390, height: 844 },
];

/** The text goes, and so does what passes over it. Where a theme thins the panes, an empty one stands for all below the first row. */
const BARE = `
  #app *, #app *::before { -webkit-text-fill-color: transparent }
  #app svg, .days i, #toast-root, .fx-layer[data-depth='front'], .view > :not(.kpis, :has(.kpis)) { visibility: hidden }
  *, ::before, ::after { transition: none !important }
  .view .win:not(.kpis *) { visibility: hidden }
  .kpis::after { content: ''; position: absolute; inset: 100% 0 -100vh; background: var(--pane) }
  .kpis { position: relative }`;

/** Runs in the page: waits for the type, and for the pictures that the theme has asked for. */
async function arrived(): Promise<void> {
  const pictures = document.querySelectorAll<HTMLImageElement>('.fx-layer img[src]');
  await Promise.all([document.fonts.ready, ...[...pictures].map((picture) => picture.decode())]);
}

/** Runs in the page. The day's change is measured in both its colours, whatever the market does. */
function patches(thinPanes: boolean): Patch[] {
  const root = getComputedStyle(document.documentElement);
  const tokens = (...names: string[]): string[] => names.map((name) => root.getPropertyValue(`--${name}`));
  const found: Patch[] = [];
  for (const part of document.querySelectorAll(`.topbar, .ws-strip, ${thinPanes ? '.kpis' : '.sky'}`)) {
    const walk = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
    while (walk.nextNode()) {
      const { parentElement: element, textContent } = walk.currentNode;
      const what = textContent?.trim();
      if (!what || !element?.offsetParent || element.closest('.fb-score, .bell-badge')) continue;
      const inks = [getComputedStyle(element).color];
      if (element.closest('.sum-d b'))
        inks.push(...['--pos-text', '--neg-text'].map((name) => getComputedStyle(element).getPropertyValue(name)));
      const range = document.createRange();
      range.selectNodeContents(walk.currentNode);
      for (const { x, y, width, height, right } of range.getClientRects())
        if (right <= innerWidth && width >= 1) found.push({ what, inks, box: [x, y, width, height] });
    }
  }
  const row = document.querySelector('.kpis')?.getBoundingClientRect();
  const floor = innerHeight - 64;
  if (!thinPanes || !row) return found;
  const inks = tokens('text2', 'muted', 'pos-text', 'neg-text', 'accent-text');
  for (let y = row.bottom + 2; y + 30 < floor; y += 30)
    for (let x = row.left; x + 120 < row.right; x += 120) found.push({ what: 'a pane', inks, box: [x, y, 120, 30] });
  return found;
}

/** Runs in the page. Of a patch's pixels the lightest and the darkest one in a hundred don't count. */
async function weakest({ shot, list }: { shot: string; list: Patch[] }): Promise<{ what: string; ratio: number }> {
  const picture = Object.assign(new Image(), { src: `data:image/png;base64,${shot}` });
  await picture.decode();
  const ctx = new OffscreenCanvas(picture.width, picture.height).getContext('2d', { willReadFrequently: true });
  if (!ctx) throw new Error('no canvas');
  const linear = Float32Array.from({ length: 256 }, (_, v) =>
    v <= 10 ? v / 3294.6 : ((v / 255 + 0.055) / 1.055) ** 2.4,
  );
  const lights = (...box: Patch['box']): Float32Array => {
    const { data } = ctx.getImageData(...box);
    const part = (at: number): number => linear[data[at] ?? 0] ?? 0;
    const all = new Float32Array(data.length / 4);
    for (let n = 0; n < all.length; n++)
      all[n] = 0.2126 * part(4 * n) + 0.7152 * part(4 * n + 1) + 0.0722 * part(4 * n + 2) + 0.05;
    return all;
  };
  const inkLights = new Map<string, number>();
  for (const colour of new Set(list.flatMap(({ inks }) => inks))) {
    ctx.fillStyle = colour;
    ctx.fillRect(0, 0, 1, 1);
    inkLights.set(colour, lights(0, 0, 1, 1)[0] ?? 0);
  }
  ctx.drawImage(picture, 0, 0);
  const ratios = list.flatMap(({ what, box, inks }) => {
    const behind = lights(...box).toSorted();
    const [dark = 0, light = 0] = [0.01, 0.99].map((share) => behind[Math.floor(behind.length * share)]);
    return inks.map((colour) => {
      const ink = inkLights.get(colour) ?? 0;
      return { what: `«${what}» in ${colour}`, ratio: Math.max(ink / light, dark / ink) };
    });
  });
  return ratios.reduce((low, next) => (next.ratio < low.ratio ? next : low));
}

let page: Page;
let close: () => Promise<void>;

// With motion off every mood is there at once.
beforeAll(async () => {
  page = await open({ reducedMotion: true, city: true }, (end) => (close = end));
  await invest(page);
  await page.addStyleTag({ content: BARE });
});
afterAll(() => close());

/** Every mood in every look and time of day; the two windows take turns, unless CONTRAST=all asks for both each time. */
function scenes({ heaviest, times }: LivingSkin, turn: number) {
  const all = (heaviest ? MODES : [undefined]).flatMap((fixed, m) =>
    (times ?? [undefined]).map((time, t) => ({ fixed, time, shown: (m + t + turn) % 2 === 0 })),
  );
  return all.filter(({ shown }) => shown || !heaviest || process.env['CONTRAST'] === 'all');
}

test.each(LIVING)('$skin: the open text holds 4.5 : 1 in every look and mood', { timeout: 120_000 }, async (living) => {
  const camera = await page.context().newCDPSession(page);
  const weak: string[] = [];
  for (const [w, size] of WINDOWS.entries()) {
    await page.setViewportSize(size);
    for (const [l, look] of ['dark', 'light'].entries()) {
      await wear(page, living, look);
      for (const { fixed, time } of scenes(living, w + l)) {
        await tune(page, { fixed, time });
        if (living.skin === 'spb') await page.waitForFunction(() => QZ.spb.ready3d());
        if (living.skin === 'football') await page.waitForFunction(() => QZ.fb.ready());
        await page.evaluate(arrived);
        const list = await page.evaluate(patches, Boolean(living.thinPanes));
        const height = Math.ceil(Math.max(...list.map(({ box }) => box[1] + box[3])));
        const clip = { x: 0, y: 0, width: size.width, height, scale: 1 };
        const { data } = await camera.send('Page.captureScreenshot', { clip, optimizeForSpeed: true });
        const { what, ratio } = await page.evaluate(weakest, { shot: data, list });
        if (ratio < 4.5)
          weak.push(`${[size.width, look, time, fixed].filter(Boolean).join(' ')}: ${what} ${ratio.toFixed(2)}`);
      }
    }
  }
  expect(weak).toEqual([]);
});
