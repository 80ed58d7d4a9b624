/** Positions the trading window over its chart. */
import type { Candle, ChartLayout } from '../../../charts/model/types';
import { clamp } from '../../../foundation/helpers';
import { sum } from '../../../foundation/lists';
import { isNumberInSupportedRange } from '../../account/record';
import { saveTradeWindowState, readTradeWindowState } from './window-state';

function getFreeSpace(windowElement: HTMLElement): [w: number, h: number] {
  const chart = windowElement.parentElement ?? windowElement;
  return [
    Math.max(0, chart.clientWidth - windowElement.offsetWidth),
    Math.max(0, chart.clientHeight - windowElement.offsetHeight),
  ];
}

export function moveTradeWindow(windowElement: HTMLElement, x: number, y: number): void {
  const [w, h] = getFreeSpace(windowElement);
  windowElement.style.left = `${Math.round(clamp(x, 0, w))}px`;
  windowElement.style.top = `${Math.round(clamp(y, 0, h))}px`;
}

/**
 * What the trading window should cover as little as possible: the candles, and the price labels at the right of the
 * chart.
 */
export interface ChartContentToKeepVisible {
  layout: ChartLayout;
  candles: readonly Candle[];
  labeledPrices: readonly number[];
}

const MARGIN = 8;
/**
 * The height in pixels that is kept free at the top of the plot, because the toolbar of a selected drawing appears
 * there.
 */
const DRAWING_TOOLBAR_HEIGHT = 50;
/** Half of the height in pixels that the trading window keeps free for a price label. */
const HALF_LABEL_HEIGHT = 14;
/** Price labels are in the right part of the plot, from this fraction of its width. */
const LABELS_START = 0.6;

/**
 * Returns the best distance of the trading window from the top of the chart, in pixels. The window then covers no price
 * label, if possible, and as little of the candles as possible. Of equally good positions, the highest is chosen.
 */
export function findTopCoveringFewestCandles(
  { layout, candles, labeledPrices: levels }: ChartContentToKeepVisible,
  left: number,
  windowWidth: number,
  windowHeight: number,
): number {
  const { padL, padT, plotW, plotH, slot, X, Y } = layout;
  const getCoveredHeight = (top: number, from: number, to: number): number =>
    Math.max(0, Math.min(top + windowHeight, to, padT + plotH) - Math.max(top, from));
  const candlesBehind = candles.filter((_, i) => X(i) + slot / 2 > left && X(i) - slot / 2 < left + windowWidth);
  const levelHeights = left + windowWidth > padL + plotW * LABELS_START ? levels.map(Y) : [];
  const getCost = (top: number): number =>
    sum(candlesBehind, (candle) => getCoveredHeight(top, Y(candle.h), Y(candle.l))) +
    sum(levelHeights, (y) =>
      getCoveredHeight(top, y - HALF_LABEL_HEIGHT, y + HALF_LABEL_HEIGHT) > 0 ? plotW * plotH : 0,
    );
  let best = { top: padT + DRAWING_TOOLBAR_HEIGHT + MARGIN, cost: Infinity };
  for (let top = best.top; top <= padT + plotH - windowHeight - MARGIN; top += MARGIN) {
    const cost = getCost(top);
    if (cost < best.cost) best = { top, cost };
  }
  return best.top;
}

/**
 * Places the window where the user last moved it. By default, it is at the left of the chart, at the height where it
 * covers the fewest candles. If another element covers the chart's left side for `coveredWidth` pixels, the window is
 * placed beside this element if there is enough space.
 */
export function placeTradeWindow(
  windowElement: HTMLElement,
  coveredWidth: number,
  content: ChartContentToKeepVisible | null,
): void {
  const { x, y } = readTradeWindowState();
  const [w, h] = getFreeSpace(windowElement);
  const left = isNumberInSupportedRange(x) ? x * w : coveredWidth > 0 && coveredWidth <= w ? coveredWidth : 14;
  const defaultTop = content
    ? findTopCoveringFewestCandles(content, left, windowElement.offsetWidth, windowElement.offsetHeight)
    : clamp(h, 40, 90);
  moveTradeWindow(windowElement, left, isNumberInSupportedRange(y) ? y * h : defaultTop);
}

/** Moves the trading window with the pointer until the user lets go, and then stores the window's position. */
export function dragTradeWindow(windowElement: HTMLElement, head: HTMLElement, down: PointerEvent): void {
  const [dx, dy] = [windowElement.offsetLeft - down.clientX, windowElement.offsetTop - down.clientY];
  const drag = new AbortController();
  const { signal } = drag;
  const end = (): void => {
    const [w, h] = getFreeSpace(windowElement);
    drag.abort();
    windowElement.classList.remove('moving');
    saveTradeWindowState({ x: windowElement.offsetLeft / Math.max(1, w), y: windowElement.offsetTop / Math.max(1, h) });
  };
  head.setPointerCapture(down.pointerId);
  windowElement.classList.add('moving');
  head.addEventListener(
    'pointermove',
    ({ clientX, clientY }) => moveTradeWindow(windowElement, clientX + dx, clientY + dy),
    {
      signal,
    },
  );
  for (const type of ['pointerup', 'pointercancel']) head.addEventListener(type, end, { signal });
}
