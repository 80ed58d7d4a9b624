/** Finds a free place for the big screen over the stands, where it covers none of the page's panes and texts. */
import { FIGURES_SELECTOR, getTextBoxes } from '../../scene/backdrop-text';
import type { Camera } from '../camera';
import { type Rect, getScreenRect } from './screen';

/** The free space around the screen, in pixels. */
const CLEAR = 10;
/** The sizes to try, as shares of the wanted size. The text on an even smaller screen couldn't be read. */
const SIZES = [1, 0.85, 0.7, 0.6, 0.5, 0.4];
const STEP = 12;

const meets = (a: Rect, b: Rect): boolean =>
  a.x < b.x + b.w + CLEAR && b.x < a.x + a.w + CLEAR && a.y < b.y + b.h + CLEAR && b.y < a.y + a.h + CLEAR;

/**
 * Returns the largest free rectangle with the wanted proportions, as near as possible to the wanted place, or null.
 * `taken` are the areas to avoid, `within` is the area over the stands.
 */
export function findFreePlace(wanted: Rect, taken: readonly Rect[], within: Rect): Rect | null {
  for (const size of SIZES) {
    const [w, h] = [wanted.w * size, wanted.h * size];
    const [x0, y0] = [wanted.x + (wanted.w - w) / 2, wanted.y + (wanted.h - h) / 2];
    let best: Rect | null = null;
    let nearest = Infinity;
    for (let y = within.y + CLEAR; y + h <= within.y + within.h - CLEAR; y += STEP / 3) {
      for (let x = within.x + CLEAR; x + w <= within.x + within.w - CLEAR; x += STEP) {
        const far = Math.hypot(x - x0, y - y0);
        const place = { x, y, w, h };
        if (far < nearest && !taken.some((one) => meets(place, one))) [best, nearest] = [place, far];
      }
    }
    if (best) return best;
  }
  return null;
}

/**
 * Returns the areas that the big screen must not cover, such as panes, buttons and texts, and the upper left corner of
 * the page's header.
 */
function page(): { taken: Rect[]; top: number; left: number } {
  const boxes = [...document.querySelectorAll('.topbar > :not(.brand), #menu-btn, #view :is(.win, .card)')];
  const rects = boxes.map((one) => one.getBoundingClientRect());
  const header = document.querySelector('.topbar')?.getBoundingClientRect();
  const lines = getTextBoxes(`.brand-txt > *, ${FIGURES_SELECTOR} > *, .sky .days`);
  const taken = [...rects.map(({ left, top, right, bottom }) => [left, top, right, bottom] as const), ...lines];
  return {
    taken: taken
      .map(([x, y, right, bottom]) => ({ x, y, w: right - x, h: bottom - y }))
      .filter(({ w, h }) => w * h > 0),
    top: header?.top ?? 0,
    left: header?.left ?? 0,
  };
}

/**
 * Returns the place for the big screen, or null if there is no room. This measures the page, which is too slow for
 * every frame.
 */
export function findScreenPlace(camera: Camera): Rect | null {
  const wanted = getScreenRect(camera);
  const { taken, top, left } = page();
  // If the screen were any lower, it would hide the crowd.
  const lowest = wanted.y + 1.5 * wanted.h;
  return findFreePlace(wanted, taken, { x: left, y: top, w: camera.width - left, h: lowest - top });
}
