/** Positions the trading window over its chart. */
import type { Candle, ChartLayout } from '../../../charts/model/types';
import { clamp } from '../../../foundation/helpers';
import { sum } from '../../../foundation/lists';
import { isFiniteAmount } from '../../account/record';
import { saveWindowState, readWindowState } from './window-state';

function room(pane: HTMLElement): [w: number, h: number] {
  const chart = pane.parentElement ?? pane;
  return [Math.max(0, chart.clientWidth - pane.offsetWidth), Math.max(0, chart.clientHeight - pane.offsetHeight)];
}

export function putAt(pane: HTMLElement, x: number, y: number): void {
  const [w, h] = room(pane);
  pane.style.left = `${Math.round(clamp(x, 0, w))}px`;
  pane.style.top = `${Math.round(clamp(y, 0, h))}px`;
}

/** What the window should cover as little as possible: candles, and price levels with tags at the right. */
export interface KeepVisible {
  layout: ChartLayout;
  candles: readonly Candle[];
  levels: readonly number[];
}

const MARGIN = 8;
/** The height of the toolbar of a selected drawing, which is below the chart's legend. */
const TOOLS = 50;
/** Half the height of a price tag. */
const TAG = 14;
/** Tags are in the right part of the plot, from this fraction of its width. */
const TAGS_FROM = 0.6;

/** Returns the highest position at which the window covers the fewest candles and, if possible, no level. */
export function findClearTop({ layout, candles, levels }: KeepVisible, left: number, w: number, h: number): number {
  const { padL, padT, plotW, plotH, slot, X, Y } = layout;
  const hidden = (top: number, from: number, to: number): number =>
    Math.max(0, Math.min(top + h, to, padT + plotH) - Math.max(top, from));
  const under = candles.filter((_, i) => X(i) + slot / 2 > left && X(i) - slot / 2 < left + w);
  const tagged = left + w > padL + plotW * TAGS_FROM ? levels.map(Y) : [];
  const cost = (top: number): number =>
    sum(under, (candle) => hidden(top, Y(candle.h), Y(candle.l))) +
    sum(tagged, (y) => (hidden(top, y - TAG, y + TAG) > 0 ? plotW * plotH : 0));
  let best = { top: padT + TOOLS + MARGIN, cost: Infinity };
  for (let top = best.top; top <= padT + plotH - h - MARGIN; top += MARGIN) {
    const here = cost(top);
    if (here < best.cost) best = { top, cost: here };
  }
  return best.top;
}

/**
 * Places the window where the user last moved it. By default it is to the right of the covered width, if there is
 * enough space, and where it covers the fewest candles.
 */
export function placeWindow(pane: HTMLElement, taken: number, sight: KeepVisible | null): void {
  const { x, y } = readWindowState();
  const [w, h] = room(pane);
  const left = isFiniteAmount(x) ? x * w : taken > 0 && taken <= w ? taken : 14;
  const usual = sight ? findClearTop(sight, left, pane.offsetWidth, pane.offsetHeight) : clamp(h, 40, 90);
  putAt(pane, left, isFiniteAmount(y) ? y * h : usual);
}

/** Moves the window with the pointer until the button is released, and stores the new position. */
export function dragWindow(pane: HTMLElement, head: HTMLElement, down: PointerEvent): void {
  const [dx, dy] = [pane.offsetLeft - down.clientX, pane.offsetTop - down.clientY];
  const carried = new AbortController();
  const { signal } = carried;
  const end = (): void => {
    const [w, h] = room(pane);
    carried.abort();
    pane.classList.remove('moving');
    saveWindowState({ x: pane.offsetLeft / Math.max(1, w), y: pane.offsetTop / Math.max(1, h) });
  };
  head.setPointerCapture(down.pointerId);
  pane.classList.add('moving');
  head.addEventListener('pointermove', ({ clientX, clientY }) => putAt(pane, clientX + dx, clientY + dy), { signal });
  for (const type of ['pointerup', 'pointercancel']) head.addEventListener(type, end, { signal });
}
