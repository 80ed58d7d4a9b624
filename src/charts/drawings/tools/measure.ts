/** The ruler: the change in price, the number of candles and the time between two points. */
import { clamp } from '../../../foundation/helpers';
import { i18n } from '../../../foundation/i18n';
import { MINUS, formatPercent } from '../../../foundation/text/numbers';
import { MINUTE } from '../../../foundation/time/durations';
import { formatWithAdaptiveDecimals } from '../../model/short-numbers';
import type { CandleIndexConverter } from '../geometry/candle-index-converter';
import {
  interpolatePoint,
  type Box,
  createBox,
  getDistanceToPolyline,
  isInBox,
  getClosedBoxOutline,
  getTopEdge,
  expandBoxByMargin,
} from '../geometry/segments';
import { getDrawingEnds, type DrawingSketch } from './drawing';
import { getEndpointHandles, createArrowHead, type DrawingTool } from './tool';

const RISING = '#22C97A';
const FALLING = '#FF4D5E';
/**
 * A press inside the ruler's box counts as this number of pixels away from the ruler, so that another drawing whose
 * line is nearer is selected first.
 */
const INSIDE_DISTANCE = 7;

// Not translated: the units exist in three languages only; the others use the English ones.
const UNIT_NAMES = {
  ru: { day: 'д', hour: 'ч', minute: 'м', bars: 'св.' },
  en: { day: 'd', hour: 'h', minute: 'm', bars: 'bars' },
  zh: { day: '天', hour: '时', minute: '分', bars: '根K线' },
};

/** Formats a duration in its two largest units. */
function formatDuration(ms: number): string {
  const { day, hour, minute } = UNIT_NAMES[i18n.base()];
  const all = Math.round(ms / MINUTE);
  const [days, hours, minutes] = [Math.floor(all / 1440), Math.floor(all / 60) % 24, all % 60];
  if (days > 0) return days + day + (hours > 0 ? ` ${hours}${hour}` : '');
  if (hours > 0) return hours + hour + (minutes > 0 ? ` ${minutes}${minute}` : '');
  return minutes + minute;
}

export function formatMeasurement(drawing: DrawingSketch, indexConverter: CandleIndexConverter): string {
  const [a, b] = getDrawingEnds(drawing);
  const change = b.v - a.v;
  const sign = change > 0 ? '+' : change < 0 ? MINUS : '';
  const percentage = a.v === 0 ? '' : ` (${formatPercent(change / Math.abs(a.v))})`;
  const bars = Math.round(Math.abs(indexConverter.idxOf(b.t) - indexConverter.idxOf(a.t)));
  const span = formatDuration(Math.abs(b.t - a.t));
  return `${sign}${formatWithAdaptiveDecimals(Math.abs(change))}${percentage} · ${bars} ${UNIT_NAMES[i18n.base()].bars} · ${span}`;
}

function doBoxesOverlap(box: Box, plot: Box): boolean {
  return box.right >= plot.left && box.left <= plot.right && box.bottom >= plot.top && box.top <= plot.bottom;
}

/**
 * Returns the box for the text: above the ruler if the price rises and below if it falls, and always inside the plot.
 */
function placeTextBox(box: Box, isRising: boolean, width: number, plot: Box): Box {
  const left = clamp((box.left + box.right - width) / 2, plot.left + 2, plot.right - width - 2);
  const top = clamp(isRising ? box.top - 26 : box.bottom + 6, plot.top + 2, plot.bottom - 22);
  return { left, top, right: left + width, bottom: top + 20 };
}

export const measure: DrawingTool = {
  name: 'Линейка',
  icon: 'M2.8 16.2 16.2 2.8l5 5L7.8 21.2zM6.5 12.5l2 2M9.5 9.5l2 2M12.5 6.5l2 2',
  pts: 2,
  handles: getEndpointHandles,
  getGeometry({ drawing, a, b, coordinates, textMeasurer }) {
    const [from, to] = getDrawingEnds(drawing);
    const isRising = to.v >= from.v;
    const color = isRising ? RISING : FALLING;
    const box = createBox(a, b);
    if (!doBoxesOverlap(box, coordinates.plot)) return { shapes: [] };
    const middle = interpolatePoint(a, b);
    const priceTip = { x: middle.x, y: b.y };
    const timeTip = { x: b.x, y: middle.y };
    const thin = { color, alpha: 0.9, w: 1.2, dash: [] };

    const text = formatMeasurement(drawing, coordinates);
    const size = textMeasurer.size + 0.5;
    const textBox = placeTextBox(box, isRising, textMeasurer.measureWidth(text, size) + 14, coordinates.plot);
    const at = { x: textBox.left + 7, y: textBox.top + 10.5 };
    return {
      shapes: [
        { kind: 'area', points: getClosedBoxOutline(box), pen: { color, alpha: 0.14 } },
        { kind: 'line', points: [{ x: middle.x, y: a.y }, priceTip], pen: thin, guide: true },
        { kind: 'line', points: [{ x: a.x, y: middle.y }, timeTip], pen: thin, guide: true },
        createArrowHead(priceTip, isRising ? -Math.PI / 2 : Math.PI / 2, 7, 9, { color }),
        createArrowHead(timeTip, b.x < a.x ? Math.PI : 0, 7, 9, { color }),
        { kind: 'plate', box: textBox, pen: { color, alpha: 0.95 } },
        { kind: 'words', text, at, size, baseline: 'middle', pen: { color: '#fff' } },
      ],
      labelLine: getTopEdge(box),
      near(press) {
        if (isInBox(press, expandBoxByMargin(textBox, 3))) return 0;
        return isInBox(press, box) ? INSIDE_DISTANCE : getDistanceToPolyline(press, getClosedBoxOutline(box));
      },
    };
  },
};
