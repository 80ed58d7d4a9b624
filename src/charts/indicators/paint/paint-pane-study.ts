/** Paints an indicator in its pane, and computes the range of values that the pane shows. */
import { clamp } from '../../../foundation/helpers';
import { addAlpha } from '../../../foundation/pictures/colors';
import type { ValueRange } from '../../model/types';
import type { ValueColumn } from '../maths/formula-table';
import type { StudyParams } from '../study-params';
import type { StudyFrame, StudyValues } from '../types';
import { createRisingCandleCheck, getDashPatternForStyle, type SeriesPlotter } from './series-plotter';
import { findVisibleExtremes } from './downsampling';

/** Whether the indicator is an oscillator between 0 and 100 with an upper and a lower level. */
export function hasOverboughtLevels({ form }: StudyValues): boolean {
  return form === 'rsi' || form === 'stoch';
}

/**
 * Lists the columns that determine the automatic range. A hidden histogram or average is passed as
 * false, so that it doesn't stretch the scale.
 */
function getVisibleColumns(value: StudyValues, params: StudyParams): (ValueColumn | false)[] {
  if (value.form === 'macd') return [value.macd, value.signal, params.hist && value.hist];
  if (value.form === 'volume') return [value.volume, params.ma && value.avg];
  return [value.main ?? false];
}

export function computePaneValueRange(
  id: string,
  value: StudyValues,
  params: StudyParams,
  view: Pick<StudyFrame, 'i0' | 'i1'>,
): ValueRange {
  if (hasOverboughtLevels(value)) return { lo: 0, hi: 100 };
  let { lo, hi } = findVisibleExtremes(getVisibleColumns(value, params), view);
  // The limits are inverted if no value is visible; any valid range will do then.
  if (lo > hi) return { lo: 0, hi: 1 };
  // Zero must be in the range, because the bars grow from it.
  if (value.form === 'macd' || value.form === 'volume') [lo, hi] = [Math.min(lo, 0), Math.max(hi, 0)];
  // The padding is 10% of the range. If all values are equal, it is 10% of that value, and if they
  // are all 0, it is 1.
  const pad = (hi - lo) * 0.1 || Math.abs(hi) * 0.1 || 1;
  // Space is added below only for negative values and for "obv". Values from 20 to 120 give a
  // range from 20 to 130, while -20 to 80 gives -30 to 90.
  return { lo: lo < 0 || id === 'obv' ? lo - pad : lo, hi: hi + pad };
}

/**
 * Fills the area between an indicator's line and a level, where the line is beyond that level. The fill is more opaque
 * towards the edge of the pane.
 */
function paintZoneBeyondLevel(
  plot: SeriesPlotter,
  line: ValueColumn,
  level: number,
  side: 'above' | 'below',
  color: string,
  opacity: number,
): void {
  const { ctx, layout } = plot.frame;
  const [top, bottom] = [plot.band.top, plot.band.top + plot.band.height];
  // With a range set by the user the level can lie outside the pane. It is then moved to the
  // nearer edge, so that the gradient and the clip stay within the band.
  const y = clamp(plot.Y(level), top, bottom);
  const edge = side === 'above' ? top : bottom;
  const gradient = ctx.createLinearGradient(0, edge, 0, y);
  // Callers pass the percentage divided by 55, so a setting of 55 gives exactly 0.6 at the edge
  // and 0.12 at the level. Higher settings can exceed 1, hence the limit.
  gradient.addColorStop(0, addAlpha(color, Math.min(1, 0.6 * opacity)));
  gradient.addColorStop(1, addAlpha(color, Math.min(1, 0.12 * opacity)));
  const fill = (): void => {
    ctx.beginPath();
    // Each run without gaps becomes a separate shape that starts and ends on the level, so a gap
    // in the values isn't filled.
    for (const run of plot.downsample(line)) {
      ctx.moveTo(layout.X(run[0] ?? 0), y);
      plot.addLineTo(line, run);
      ctx.lineTo(layout.X(run.at(-1) ?? 0), y);
    }
    ctx.fillStyle = gradient;
    ctx.fill();
  };
  // The shape covers the area between line and level on both sides of the level. Only the clip,
  // from the level to the edge, restricts it to the wanted side.
  plot.paintClipped(fill, { top: Math.min(y, edge), height: Math.abs(edge - y) });
}

function paintMiddleLine(plot: SeriesPlotter, value: number, axisColor: string): void {
  plot.strokeLevel(value, addAlpha(axisColor, 0.45), [2, 4]);
}

function paintLevels(plot: SeriesPlotter, line: ValueColumn, params: StudyParams, axisColor: string): void {
  const { ctx, layout } = plot.frame;
  const { lower, upper } = params;
  if (params.fill) {
    ctx.fillStyle = addAlpha(params.color, 0.07);
    // The upper level has the smaller y coordinate, so the difference is a positive height.
    ctx.fillRect(layout.padL, plot.Y(upper), layout.plotW, plot.Y(lower) - plot.Y(upper));
  }
  if (params.bands) for (const level of [lower, upper]) plot.strokeLevel(level, addAlpha(axisColor, 0.6), [3, 3]);
  if (params.midline) paintMiddleLine(plot, params.middle, axisColor);
  if (!params.highlight) return;
  paintZoneBeyondLevel(plot, line, upper, 'above', params.hiColor, params.hlOpacity / 55);
  paintZoneBeyondLevel(plot, line, lower, 'below', params.loColor, params.hlOpacity / 55);
}

export function paintStudyInPane(
  plot: SeriesPlotter,
  value: StudyValues,
  params: StudyParams,
  axisColor: string,
): void {
  // Bars take 65% of a candle's slot, from 1 to 12 pixels: a slot of 10 pixels gives bars of 6.5.
  const bars = { ...params, width: clamp(plot.frame.layout.slot * 0.65, 1, 12), opacity: 0.7 };
  const twoLines = (main: ValueColumn, second: ValueColumn | null): void => {
    plot.strokeLine(main, params);
    if (second) plot.strokeLine(second, { color: params.signalColor, width: params.width });
  };
  // The fills, levels and bars come before the lines, which would otherwise be covered. A form
  // without a case here paints nothing.
  switch (value.form) {
    case 'rsi':
    case 'stoch':
      paintLevels(plot, value.main, params, axisColor);
      twoLines(value.main, value.form === 'rsi' ? value.ma : value.d);
      break;
    case 'macd':
      if (params.zero) paintMiddleLine(plot, 0, axisColor);
      // The colour follows the sign of the histogram and not the candle; 0 counts as rising.
      if (params.hist) plot.fillBars(value.hist, { ...bars, isRising: (index) => (value.hist[index] ?? 0) >= 0 });
      twoLines(value.macd, value.signal);
      break;
    case 'volume':
      plot.fillBars(value.volume, { ...bars, isRising: createRisingCandleCheck(plot.frame) });
      if (params.ma) plot.strokeLine(value.avg, params);
      break;
    case 'line':
      plot.strokeLine(value.main, { ...params, dash: getDashPatternForStyle(params.style) });
  }
}
