/** Checks that text on a theme's background picture has enough contrast with the pixels behind it. */
import type { CDPSession, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { MOODS } from '../../src/themes/mood/moods';
import { openInBrowser } from '../open-in-browser';
import { freezePrices } from '../freeze-prices';
import { getBoundingBox, type Patch, findLowestContrast } from './contrast-ratio';
import { addHoldings, ANIMATED_THEMES, type AnimatedTheme, changeThemeSettings, selectTheme } from './animated-themes';

declare const QZ: Required<Namespace>;

/**
 * The window sizes to check, of a computer and a phone. The large window simulates the Windows app, which shows the
 * most text under the portfolio's total.
 */
const WINDOWS = [
  { width: 1440, height: 900, host: 'windows' },
  { width: 390, height: 844 },
] as const;

/** A date with a full moon, which makes the background behind the text as bright as it can be at night. */
const FULL_MOON = Date.UTC(2024, 9, 17, 12);

/**
 * Styles for the screenshots, which must show only the background: they hide the texts and everything that may move
 * over them. Where a theme has transparent panels, one empty panel represents all those below the first row.
 */
const BARE = `
  #app *, #app *::before { -webkit-text-fill-color: transparent }
  #app svg, .days i, #toast-root, .fx-layer[data-depth='front'], .view > :not(.kpis, :has(.kpis)) { visibility: hidden }
  *, ::before, ::after { transition: none !important }
  .view .win:not(.kpis *) { visibility: hidden }
  .kpis::after { content: ''; position: absolute; inset: 100% 0 -100vh; background: var(--pane) }
  .kpis { position: relative }`;

/** Runs in the page: fixes the date and the random numbers, so that every run draws the same picture. */
function holdStill(moment: number): void {
  let dice = 1;
  QZ.on('weather', () => (dice = 1));
  Math.random = () => (dice = (Math.imul(dice, 1_664_525) + 1_013_904_223) >>> 0) / 2 ** 32;
  Date.now = () => moment;
}

/**
 * Runs in the page: waits for the fonts, for every picture of the theme, and for the frame in which the page adapts its
 * texts and controls to their widths.
 */
async function arrived(): Promise<void> {
  const styles = [...document.querySelectorAll('.bg-fx, .kpi-hero, .ws-paper')].flatMap((element) =>
    [null, '::after'].map((part) => getComputedStyle(element, part).backgroundImage),
  );
  const paths = [
    ...[...styles.join().matchAll(/url\("(.+?)"\)/g)].map(([, path = '']) => path),
    ...(QZ.bull.active() ? Object.values(QZ.bull.SPRITES) : []),
  ];
  const pictures = [
    ...paths.map((src) => Object.assign(new Image(), { src })),
    ...document.querySelectorAll<HTMLImageElement>('.fx-layer img[src]'),
  ];
  const loading = pictures.filter(({ complete }) => !complete);
  await Promise.all([document.fonts.ready, ...loading.map((picture) => picture.decode())]);
  await new Promise(requestAnimationFrame);
}

/** Runs in the page: returns whether the autumn or winter theme has finished drawing its background. */
const painted = (): boolean =>
  [QZ.wx.state(), QZ.snow.state()].some((state) => 'placed' in state && state.placed === true);

/**
 * Runs in the page: returns the texts on the background with their positions and colours, as JSON, which is transferred
 * fastest. The day's change is listed with the colours for both a gain and a loss. With `thinPanes`, the area of the
 * lower panels is listed, too.
 */
function patches(thinPanes: boolean): string {
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
  function channels(colour: string): number[] {
    if (!pen || !CSS.supports('color', colour)) throw new Error(`no colour: ${colour}`);
    pen.reset();
    pen.fillStyle = colour;
    pen.fillRect(0, 0, 1, 1);
    return [...pen.getImageData(0, 0, 1, 1).data.subarray(0, 3)];
  }
  const tokens = (style: CSSStyleDeclaration, ...names: string[]): number[][] =>
    names.map((name) => channels(style.getPropertyValue(`--${name}`)));
  const found: Patch[] = [];
  for (const part of document.querySelectorAll(`.topbar, .ws-strip, ${thinPanes ? '.kpis' : '.sky'}`)) {
    const walk = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
    while (walk.nextNode()) {
      const { parentElement: element, textContent } = walk.currentNode;
      const what = textContent?.trim();
      if (!what || !element?.offsetParent || element.closest('.fb-score, .bell-badge')) continue;
      const style = getComputedStyle(element);
      const inks = [
        channels(style.color),
        ...(element.closest('.sum-d b') ? tokens(style, 'pos-text', 'neg-text') : []),
      ];
      const range = document.createRange();
      range.selectNodeContents(walk.currentNode);
      for (const { x, y, width, height, right } of range.getClientRects())
        if (right <= innerWidth && width >= 1) found.push({ what, inks, box: [x, y, width, height] });
    }
  }
  const row = document.querySelector('.kpis')?.getBoundingClientRect();
  const floor = innerHeight - 64;
  if (!thinPanes || !row) return JSON.stringify(found);
  const inks = tokens(
    getComputedStyle(document.documentElement),
    'text2',
    'muted',
    'pos-text',
    'neg-text',
    'accent-text',
  );
  for (let y = row.bottom + 2; y + 30 < floor; y += 30)
    for (let x = row.left; x + 120 < row.right; x += 120) found.push({ what: 'a pane', inks, box: [x, y, 120, 30] });
  return JSON.stringify(found);
}

const closers: (() => Promise<void>)[] = [];
let pages: Page[] = [];

// Without animations every mood is shown at once, and with paused quotes no figure moves between measuring and the
// screenshot.
beforeAll(async () => {
  const opening = WINDOWS.map(async (size) => {
    // Errors about candles are expected, because exchanges refuse requests for candles of the page's old date.
    const page = await openInBrowser({ ...size, reducedMotion: true, city: true, expected: /candlesticks/ }, (end) =>
      closers.push(end),
    );
    await addHoldings(page);
    await page.waitForFunction(() => QZ.app.online);
    await freezePrices(page);
    await page.evaluate(holdStill, FULL_MOON);
    await page.addStyleTag({ content: BARE });
    return page;
  });
  pages = await Promise.all(opening);
});
afterAll(() => Promise.all(closers.map((close) => close())));

/**
 * Returns the moods and times of day to check in one window. If a theme has two times of day, each window gets every
 * other combination, unless the environment variable CONTRAST is "all".
 */
function scenes({ heaviest, times }: AnimatedTheme, turn: number) {
  const all = (heaviest ? MOODS : [undefined]).flatMap((fixed, m) =>
    (times ?? [undefined]).map((time, t) => ({ fixed, time, shown: (m + t + turn) % 2 === 0 })),
  );
  return all.filter(({ shown }) => shown || !times || process.env['CONTRAST'] === 'all');
}

/**
 * Returns the text with the lowest contrast on the page. The screenshot is repeated until all texts have the same
 * positions before and after it, because the layout may still be changing.
 */
async function weakestOn(page: Page, camera: CDPSession, thinPanes: boolean) {
  for (let found = await page.evaluate(patches, thinPanes); ;) {
    const list = JSON.parse(found) as Patch[];
    const clip = { ...getBoundingBox(list.map(({ box }) => box)), scale: 1 };
    const { data } = await camera.send('Page.captureScreenshot', { clip, optimizeForSpeed: true });
    const after = await page.evaluate(patches, thinPanes);
    if (after === found) return findLowestContrast(Buffer.from(data, 'base64'), list);
    found = after;
  }
}

async function weakSpots(page: Page, living: AnimatedTheme, turn: number): Promise<string[]> {
  const camera = await page.context().newCDPSession(page);
  const weak: string[] = [];
  for (const [l, look] of ['dark', 'light'].entries()) {
    await selectTheme(page, living, look);
    for (const { fixed, time } of scenes(living, turn + l)) {
      await changeThemeSettings(page, { fixed, time });
      if (living.skin === 'spb') await page.waitForFunction(() => QZ.spb.ready3d());
      if (living.skin === 'autumn' || living.skin === 'winter') await page.waitForFunction(painted);
      if (living.skin === 'football') await page.waitForFunction(() => QZ.fb.ready());
      await page.evaluate(arrived);
      const { what, ratio } = await weakestOn(page, camera, Boolean(living.thinPanes));
      const scene = [page.viewportSize()?.width, look, time, fixed].filter(Boolean).join(' ');
      if (ratio < 4.5) weak.push(`${scene}: ${what} ${ratio.toFixed(2)}`);
    }
  }
  return weak;
}

test.each(ANIMATED_THEMES)(
  '$skin: text on the picture has a contrast of at least 4.5 : 1 in every colour scheme and mood',
  async (living) => {
    const weak = await Promise.all(pages.map((page, turn) => weakSpots(page, living, turn)));
    expect(weak.flat()).toEqual([]);
  },
);
