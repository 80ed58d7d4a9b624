/** The grid, the texts of both scales, and the levels that end in a tag: the last value and the reference lines. */
import { clamp } from '../../foundation/helpers';
import { hexA } from '../../foundation/pictures/colors';
import { isKnown } from '../model/points';
import type { Layout, RefLine } from '../model/types';
import type { Frame } from './frame';
import { across, roundRect, scaleTag, upright, write } from './shapes';
import { paintSign, SIGN_ROOM, signOf } from './signs';
import { chartFont } from './text-size';

/** Reference lines have light colours in every look. */
const ON_LINE = '#111';
const LINE_TAG_HEIGHT = 18;

/** Where the tag of a reference line has its middle. */
function heldIn({ padT, plotH }: Layout, y: number): number {
  return clamp(y, padT + 10, padT + plotH - 10);
}

export function paintGrid({ ctx, layout, ticks, times, th }: Frame): void {
  for (const { y } of ticks) across(ctx, layout, y, { color: th.grid });
  for (const { x } of times) upright(ctx, layout, x, layout.plotH, { color: th.grid });
}

/** `kitTags`: the middles of the tags that indicators and drawings have on the scale. */
export function paintScaleTexts(frame: Frame, kitTags: readonly number[]): void {
  const { ctx, layout, plotted, ticks, times, tagY, th } = frame;
  const { padL, padT, plotW, plotH, h, Y } = layout;
  const levels = (plotted.data.refLines ?? []).map((line) => Y(line?.v ?? NaN));
  // No text peeps out from under a tag.
  const lineTags = levels.filter((y) => y >= padT && y <= padT + plotH).map((y) => heldIn(layout, y));
  const tags = [tagY ?? NaN, ...lineTags, ...kitTags];
  ctx.font = chartFont(500);
  for (const { y, text } of ticks)
    if (!tags.some((tag) => Math.abs(y - tag) <= 15)) write(ctx, text, padL + plotW + 8, y, th.axis);
  ctx.fillStyle = th.axis;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'alphabetic';
  for (const { x, text } of times) {
    const half = ctx.measureText(text).width / 2;
    if (x - half >= padL && x + half <= padL + plotW) ctx.fillText(text, x, h - 6);
  }
}

export function paintLastValue({ ctx, layout, plotted, last, tagY, label, th }: Frame): void {
  const point = plotted.points.at(-1);
  if (!point || last === null || tagY === null) return;
  const [color, ink] = last >= ('o' in point ? point.o : 0) ? [th.pos, th.onPos] : [th.neg, th.onNeg];
  const y = layout.Y(last);
  if (y >= layout.padT && y <= layout.padT + layout.plotH)
    across(ctx, layout, y, { color: hexA(color, 0.7), dash: [2, 3] });
  scaleTag(ctx, layout, label(last), tagY, color, ink);
}

function paintLineTag({ ctx, layout }: Frame, arrow: string, label: string, y: number, color: string): void {
  const { padL, plotW } = layout;
  const [sign, words] = signOf(label);
  ctx.font = chartFont(600);
  const afterArrow = ctx.measureText(arrow).width;
  const indent = afterArrow + (sign ? SIGN_ROOM : 0);
  const width = Math.min(plotW - 12, indent + ctx.measureText(words).width + 12);
  roundRect(ctx, padL + 6, y - LINE_TAG_HEIGHT / 2, width, LINE_TAG_HEIGHT, 5);
  ctx.fillStyle = hexA(color, 0.94);
  ctx.fill();
  write(ctx, arrow, padL + 12, y + 0.5, ON_LINE);
  if (sign) paintSign(ctx, sign, padL + 16.5 + afterArrow, y, ON_LINE);
  write(ctx, words, padL + 12 + indent, y + 0.5, ON_LINE, width - 12 - indent);
}

/** A line out of view leaves its tag at the plot's edge, with an arrow. */
export function paintRefLine(frame: Frame, line: RefLine | null): void {
  if (!line || !isKnown(line.v)) return;
  const { ctx, layout, tagY } = frame;
  const [top, bottom, y] = [layout.padT, layout.padT + layout.plotH, layout.Y(line.v)];
  const arrow = y < top ? '▲ ' : y > bottom ? '▼ ' : '';
  const held = heldIn(layout, y);
  if (!arrow) {
    across(ctx, layout, y, { color: hexA(line.color, 0.95), width: 1.4, dash: [6, 4] });
    if (tagY === null || Math.abs(held - tagY) > 17)
      scaleTag(ctx, layout, frame.label(line.v), held, line.color, ON_LINE);
    if (line.noLabel) return;
  }
  const label = typeof line.label === 'function' ? line.label(frame.last) : (line.label ?? '');
  if (arrow || label) paintLineTag(frame, arrow, label, held, line.color);
}
