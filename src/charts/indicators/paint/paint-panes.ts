/** Paints the indicator panes under the price plot, each with its own scale. */
import { clamp } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { getContrastTextColor } from '../../../foundation/pictures/colors';
import { formatWithAdaptiveDecimals } from '../../model/short-numbers';
import type { ChartColours, ValueRange } from '../../model/types';
import { traceRoundRect } from '../../paint/canvas-shapes';
import { getChartFont, getChartFontSize } from '../../paint/chart-font';
import { MIN_PANE_HEIGHT, getCustomPaneValueRange, computePaneGeometry, type PaneGeometry } from '../pane-layout';
import { type StudyParams, getStudyParams } from '../study-params';
import type { HorizontalBand, StudyFrame, ChartStudyState, StudyValues } from '../types';
import { findLastValue, getVisibleStudyValues } from '../study-values';
import { computePaneValueRange, hasOverboughtLevels, paintStudyInPane } from './paint-pane-study';
import { SeriesPlotter } from './series-plotter';
import { findVisibleExtremes } from './downsampling';

/**
 * Leaves space around the values so that lines don't touch the pane's borders. A pane 100 pixels
 * high has a margin of 6, so its band starts 9 pixels below the top and is 88 high. The lower
 * limits keep the band's height positive in a tiny pane.
 */
function getInnerBand({ top, height }: PaneGeometry): HorizontalBand {
  const inner = Math.max(8, height - 4);
  const margin = Math.min(inner * 0.12, 6);
  return { top: top + 3 + margin, height: Math.max(3, inner - margin - 2) };
}

function paintMessage({ ctx, layout }: StudyFrame, text: string, y: number, color: string): void {
  ctx.font = getChartFont(500);
  ctx.fillStyle = color;
  ctx.fillText(text, layout.padL + 6, y, layout.plotW - 12);
}

function paintPaneScale(
  plot: SeriesPlotter,
  value: StudyValues,
  params: StudyParams,
  { lo, hi }: ValueRange,
  axisColor: string,
): void {
  const { ctx, layout } = plot.frame;
  const [top, bottom] = [plot.band.top, plot.band.top + plot.band.height];
  const left = layout.padL + layout.plotW;
  const size = Math.max(8, getChartFontSize() - 2);
  // The y coordinates of the labels painted so far. A label that would come closer than 11 pixels
  // to one of them is left out, so the order of painting decides which label wins.
  const labelPositions: number[] = [];

  // The newest value is painted first, so that the other labels give way to it.
  const last = params.lastLabel && value.main ? findLastValue(value.main) : null;
  if (last !== null) {
    // The box is 14 pixels high, so its middle stays at least 7 pixels from both edges, even if
    // the value itself is outside the range.
    const y = clamp(plot.Y(last), top + 7, bottom - 7);
    const text = formatWithAdaptiveDecimals(last);
    ctx.font = getChartFont(600, size);
    traceRoundRect(ctx, left + 2, y - 7, Math.min(ctx.measureText(text).width + 8, layout.padR - 2), 14, 3);
    ctx.fillStyle = params.color;
    ctx.fill();
    ctx.fillStyle = getContrastTextColor(params.color);
    ctx.fillText(text, left + 6, y + 0.5, layout.padR - 10);
    labelPositions.push(y);
  }

  ctx.font = getChartFont(500, size);
  ctx.fillStyle = axisColor;
  const write = (number: number, y: number): void => {
    if (y < top + 4 || y > bottom - 4 || labelPositions.some((other) => Math.abs(other - y) < 11)) return;
    ctx.fillText(formatWithAdaptiveDecimals(number), left + 5, y, layout.padR - 7);
    labelPositions.push(y);
  };
  // Oscillators show their levels instead of the ends of the range. If the user has zoomed the
  // pane, a level can be outside it, and `write` then drops its label.
  if (hasOverboughtLevels(value) && params.levelLabels) {
    for (const level of [params.upper, ...(params.midline ? [params.middle] : []), params.lower])
      write(level, plot.Y(level));
    return;
  }
  // The smallest and the largest value are at the edges of the pane, so their labels are moved inside.
  write(hi, top + 5);
  // A band of 24 pixels or less has room for the upper label only.
  if (plot.band.height > 24) write(lo, bottom - 5);
}

function paintPane(studyState: ChartStudyState, frame: StudyFrame, row: PaneGeometry, colours: ChartColours): void {
  const { ctx, layout } = frame;
  ctx.fillStyle = colours.grid;
  ctx.fillRect(layout.padL, Math.round(row.top) - 1, layout.plotW, 1);
  const value = getVisibleStudyValues(studyState, frame.points).get(row.id);
  if (!value?.main) return;

  const params = getStudyParams(row.id);
  const band = getInnerBand(row);
  // A range set by the user takes precedence over the automatic one.
  const range = getCustomPaneValueRange(studyState.key, row.id) ?? computePaneValueRange(row.id, value, params, frame);
  // Pointer handling reads this entry to convert a y coordinate to a value and to zoom, so it must
  // hold the same range and band as the plotter below. The margins around the band belong to no
  // value.
  studyState.paneScales.set(row.id, { ...range, ...band });
  // The highest value is at the top of the band: with a range from 0 to 100 and a band of 88
  // pixels, 75 lies 22 pixels below the top. The divisor 1 avoids a division by zero.
  const plot = new SeriesPlotter(
    frame,
    band,
    (v) => band.top + ((range.hi - v) / (range.hi - range.lo || 1)) * band.height,
  );
  plot.paintClipped(() => paintStudyInPane(plot, value, params, colours.axis));
  // Without visible volume the range is only a placeholder, so a message replaces the scale.
  if ((row.id === 'volume' || row.id === 'obv') && findVisibleExtremes([value.main], frame).hi === -Infinity)
    paintMessage(frame, T('Нет данных об объёме'), band.top + band.height / 2, colours.axis);
  else paintPaneScale(plot, value, params, range, colours.axis);
}

export function paintStudyPanes(studyState: ChartStudyState, frame: StudyFrame, colours: ChartColours): void {
  const { ctx, layout } = frame;
  const rows = computePaneGeometry(studyState.key, layout);
  // Removes the panes of the previous frame. If an indicator was hidden, or the panes are now too
  // low to be painted, the pointer must not find their old scales.
  studyState.paneScales.clear();
  ctx.save();
  try {
    ctx.textAlign = 'left';
    ctx.textBaseline = 'middle';
    // Either all panes are painted or none. Without any pane the condition holds too, and the loop
    // does nothing.
    if (rows.every(({ height }) => height >= MIN_PANE_HEIGHT))
      for (const row of rows) paintPane(studyState, frame, row, colours);
    else if (layout.paneH >= 18) {
      const text = T('Панели индикаторов: {n} · увеличьте график', { n: rows.length });
      paintMessage(frame, text, layout.padT + layout.plotH + layout.paneH / 2, colours.axis);
    }
  } finally {
    // Runs even if painting throws, so that the alignment set above doesn't leak into later
    // drawing.
    ctx.restore();
  }
}
