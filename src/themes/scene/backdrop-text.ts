/**
 * Measures the colours of an animated scene behind the page's header and the portfolio's total. Sets the colours of
 * these texts, and a haze behind them, so that they stay readable.
 */
import type { CanvasContext } from '../stage/canvas';
import type { Stage } from '../stage/painter';
import { parseHexColour, formatColour, type Rgb } from './colours';
import {
  chooseTextColours,
  darkenColouredText,
  type TextColours,
  type ColourMode,
  getLuminance,
  type HeaderAndTotal,
} from './text-colours';
import './scene.css';

/** Paints the scene in one of its possible states, for example with a clear sky or with a cloud passing. */
export type SceneView = (pen: CanvasContext) => void;

type Box = readonly [left: number, top: number, right: number, bottom: number];

/**
 * The scene is measured at half its size, in columns of 16 pixels. The two lightest and the two darkest pixels of each
 * column are ignored, because they may be stars.
 */
const SCALE = 0.5;
const CELL = 16;
const SPECKS = 2;
/**
 * The right edge of a text is rounded up to a multiple of this many pixels, so that a new price in the total rarely
 * causes a new measurement.
 */
const GRID = 32;
/**
 * Selects the text of the overview's first card that has no pane behind it: the total and, in wide windows of the
 * desktop app, the return.
 */
export const FIGURES_SELECTOR = '#kpi-total :is(#kpi-total-in, #kpi-ret-in)';
const INKS = ['text', 'text2', 'pos-text', 'neg-text'] as const;

/**
 * Returns the theme's text colours in light or dark mode. They are read from a hidden element that has the attributes
 * of the theme and of that mode.
 */
function readTextColours(look: ColourMode): TextColours {
  const [shield, probe] = [document.createElement('i'), document.createElement('i')];
  shield.style.cssText = 'display: none; --pos-text: initial; --neg-text: initial';
  Object.assign(probe.dataset, { skin: document.documentElement.dataset['skin'], theme: look });
  document.body.appendChild(shield).append(probe);
  const style = getComputedStyle(probe);
  const token = (name: string): string => style.getPropertyValue(`--${name}`).trim();
  const ink = (name: string): Rgb => parseHexColour(token(name) || token(name.replace('-text', '')));
  const [red = 0, green = 0, blue = 0] = token('scrim-rgb').split(',').map(Number);
  const inks = { text: ink('text'), text2: ink('text2'), 'pos-text': ink('pos-text'), 'neg-text': ink('neg-text') };
  shield.remove();
  return { ...inks, scrim: [red, green, blue] };
}

/**
 * Returns the boxes of the texts themselves, because the elements around them may be wider. `scrolled` is how far the
 * page is scrolled; it is added, so that the boxes are those of the unscrolled page.
 */
export function getTextBoxes(selector: string, scrolled = 0): Box[] {
  const range = document.createRange();
  return [...document.querySelectorAll(selector)].flatMap((line): Box[] => {
    range.selectNodeContents(line);
    const { left, top, right, bottom, width } = range.getBoundingClientRect();
    const end = Math.min(innerWidth, Math.ceil(right / GRID) * GRID);
    return width > 0 && left >= 0 && left < end ? [[left, top + scrolled, end, bottom + scrolled]] : [];
  });
}

/**
 * Returns the right edge (`side` 2) or the lower edge (`side` 3) of the area that contains all the texts, in pixels.
 */
function getTextEnd({ head, total }: HeaderAndTotal<Box[]>, side: 2 | 3): number {
  return Math.ceil(Math.max(1, ...[...head, ...total].map((box) => box[side])));
}

function extremes({ data, width, height }: ImageData): Rgb[] {
  const colourAt = (at: number): Rgb => [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0];
  const found: Rgb[] = [];
  for (let left = 0; left < width; left += CELL) {
    // Brightness and position are combined in one number, so that sorting the numbers orders the pixels by brightness.
    const cell: number[] = [];
    for (let y = 0; y < height; y++) {
      for (let x = left; x < Math.min(width, left + CELL); x++) {
        const at = 4 * (y * width + x);
        cell.push(Math.round(4096 * getLuminance(...colourAt(at))) * data.length + at);
      }
    }
    const sorted = Float64Array.from(cell).toSorted();
    for (const pixel of [sorted.at(SPECKS), sorted.at(-1 - SPECKS)])
      if (pixel !== undefined) found.push(colourAt(pixel % data.length));
  }
  return found;
}

function sample(lines: HeaderAndTotal<Box[]>, views: readonly SceneView[]): HeaderAndTotal<Rgb[]> {
  const reach = (side: 2 | 3): number => Math.ceil(getTextEnd(lines, side) * SCALE);
  const canvas = Object.assign(document.createElement('canvas'), { width: reach(2), height: reach(3) });
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  const behind: HeaderAndTotal<Rgb[]> = { head: [], total: [] };
  if (!pen) return behind;
  pen.scale(SCALE, SCALE);
  pen.imageSmoothingEnabled = false;
  const under = ([left, top, right, bottom]: Box): Rgb[] =>
    extremes(
      pen.getImageData(
        left * SCALE,
        top * SCALE,
        Math.max(1, (right - left) * SCALE),
        Math.max(1, (bottom - top) * SCALE),
      ),
    );
  for (const view of views) {
    view(pen);
    behind.head.push(...lines.head.flatMap(under));
    behind.total.push(...lines.total.flatMap(under));
  }
  return behind;
}

export interface BackdropText {
  /**
   * Adapts the text colours and the haze to the scene, whose possible states are `views`. The scene is measured only if
   * `key`, the light or dark mode or the text's position has changed since the last call.
   */
  read(key: string, views: readonly SceneView[]): void;
}

/** With `always`, the text has the colours of that mode on any backdrop, and only the opacity of the haze is chosen. */
export function createBackdropText(stage: Stage, always?: ColourMode): BackdropText {
  let looks: Record<ColourMode, TextColours> | undefined;
  let last = '';

  function read(key: string, views: readonly SceneView[]): void {
    const scrolled = document.querySelector('#view')?.scrollTop;
    const lines = {
      head: getTextBoxes('.brand-txt > *'),
      total: getTextBoxes(`${FIGURES_SELECTOR} > :not(.fb-score)`, scrolled),
    };
    const own = always ?? (stage.light ? 'light' : 'dark');
    const reading = [key, own, ...[...lines.head, ...lines.total].flat().map(Math.round)].join();
    if (reading === last) return;
    last = reading;
    looks ??= { dark: readTextColours('dark'), light: darkenColouredText(readTextColours('light')) };
    const { look, haze } = chooseTextColours(looks, sample(lines, views), own, always && Infinity);
    const inks = looks[look];
    stage.mark({
      'data-ink': look,
      ...Object.fromEntries(INKS.map((name) => [`--open-${name}`, formatColour(inks[name])])),
      '--open-scrim': inks.scrim.join(', '),
      '--open-haze': String(haze),
      '--open-right': `${getTextEnd(lines, 2)}px`,
      '--open-bottom': `${getTextEnd(lines, 3)}px`,
    });
  }

  return { read };
}
