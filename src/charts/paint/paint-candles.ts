import { clamp } from '../../foundation/helpers';
import type { Candle } from '../model/types';
import type { PaintFrame } from './paint-frame';

/**
 * The smallest distance between candles, in pixels, at which each candle is painted separately. Closer candles are
 * merged into one for each column of pixels.
 */
const MIN_SLOT_WIDTH = 1.6;

function paintMergedCandles(
  { ctx, layout: { X, Y }, i0, i1, th: colours }: PaintFrame,
  candles: readonly Candle[],
): void {
  const falling: [x: number, top: number, height: number][] = [];
  ctx.fillStyle = colours.pos;
  for (let i = i0; i <= i1;) {
    const first = candles[i];
    if (!first) break;
    const x = Math.round(X(i));
    let { h, l, c } = first;
    for (i++; i <= i1 && Math.round(X(i)) === x; i++) {
      const next = candles[i] ?? first;
      if (next.h > h) h = next.h;
      if (next.l < l) l = next.l;
      c = next.c;
    }
    const [top, height] = [Math.round(Y(h)), Math.max(1, Math.round(Y(l) - Y(h)))];
    if (c >= first.o) ctx.fillRect(x, top, 1, height);
    else falling.push([x, top, height]);
  }
  ctx.fillStyle = colours.neg;
  for (const [x, top, height] of falling) ctx.fillRect(x, top, 1, height);
}

function paintCandlesOfDirection(
  { ctx, layout: { X, Y, slot }, i0, i1, th: colours }: PaintFrame,
  candles: readonly Candle[],
  isRising: boolean,
): void {
  // The body extends equally to both sides of the wick and leaves a gap to the next candle, if there is enough room.
  const halfWidth = Math.max(0, Math.min(Math.floor(clamp(slot * 0.68, 1, 18) / 2), Math.floor((slot - 2) / 2)));
  const width = halfWidth === 0 && slot >= 2.6 ? 2 : 2 * halfWidth + 1;
  ctx.fillStyle = isRising ? colours.pos : colours.neg;
  for (let i = i0; i <= i1; i++) {
    const candle = candles[i];
    if (!candle || candle.c >= candle.o !== isRising) continue;
    const x = Math.round(X(i));
    const top = Math.round(Y(isRising ? candle.c : candle.o));
    const height = Math.max(1, Math.round(Y(isRising ? candle.o : candle.c)) - top);
    ctx.fillRect(x, Y(candle.h), 1, Y(candle.l) - Y(candle.h));
    ctx.fillRect(x - halfWidth, top, width, height);
    if (colours.edge && width >= 4) ctx.strokeRect(x - halfWidth + 0.5, top + 0.5, width - 1, height - 1);
  }
}

export function paintCandles(frame: PaintFrame, candles: readonly Candle[]): void {
  if (frame.layout.slot < MIN_SLOT_WIDTH) return paintMergedCandles(frame, candles);
  frame.ctx.strokeStyle = frame.th.edge;
  frame.ctx.lineWidth = 1;
  paintCandlesOfDirection(frame, candles, true);
  paintCandlesOfDirection(frame, candles, false);
}
