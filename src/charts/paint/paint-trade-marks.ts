/**
 * Paints the diary's trades on their candles: triangles for purchases and sales, with a dot at the trade's price if it
 * is known, and circles for deposits and withdrawals.
 */
import { clamp } from '../../foundation/helpers';
import { type BarMarks, getTradeMarksByBar } from '../model/marks-by-bar';
import type { Candle } from '../model/types';
import type { PaintFrame } from './paint-frame';
import { paintCircle, fillAndStroke } from './canvas-shapes';

const GOLD = '#F5C451';
/** The distance between a candle and its marks, in pixels. */
const GAP = 4;

/**
 * Paints the marks on one side of a candle. `direction` is 1 for the side below and −1 for the side above. `edge` is
 * the vertical position where the candle ends on this side.
 */
function paintMarksOfSide(
  { ctx, layout, th: colours }: PaintFrame,
  marks: BarMarks,
  x: number,
  edge: number,
  direction: 1 | -1,
): void {
  const [trades, money, color] =
    direction > 0 ? [marks.buy, marks.in, colours.pos] : [marks.sell, marks.out, colours.neg];
  const r = clamp(layout.slot * 0.42, 3.5, 6);
  for (const { price } of trades)
    if (price && price > 0)
      paintCircle(ctx, x, layout.Y(price), Math.max(2.2, 0.55 * r), color, { color: colours.bg, width: 1.2 });
  const tip = edge + direction * GAP;
  if (trades.length > 0) {
    ctx.beginPath();
    ctx.moveTo(x, tip);
    ctx.lineTo(x - r, tip + direction * 1.5 * r);
    ctx.lineTo(x + r, tip + direction * 1.5 * r);
    ctx.closePath();
    fillAndStroke(ctx, color, { color: colours.bg });
  }
  if (money.length === 0) return;
  const y = tip + direction * r * (trades.length > 0 ? 2.6 : 1);
  paintCircle(ctx, x, y, r, colours.bg, { color: colours.inkGold || GOLD, width: 1.6 });
  ctx.beginPath();
  ctx.moveTo(x - r / 2, y);
  ctx.lineTo(x + r / 2, y);
  if (direction > 0) {
    ctx.moveTo(x, y - r / 2);
    ctx.lineTo(x, y + r / 2);
  }
  ctx.stroke();
}

export function paintTradeMarks(frame: PaintFrame, candles: readonly Candle[]): void {
  const { plotData, layout, i0, i1 } = frame;
  const whole = plotData.shape === 'candles';
  for (const [i, marks] of getTradeMarksByBar(plotData, candles)) {
    const candle = candles[i];
    if (!candle || i < i0 || i > i1) continue;
    const x = Math.round(layout.X(i)) + 0.5;
    paintMarksOfSide(frame, marks, x, layout.Y(whole ? candle.l : candle.c), 1);
    paintMarksOfSide(frame, marks, x, layout.Y(whole ? candle.h : candle.c), -1);
  }
}
