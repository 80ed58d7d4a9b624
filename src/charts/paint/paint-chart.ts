/**
 * Paints the layers of a chart in their order: the grid first, the data over it, and the labels last. The crosshair
 * isn't painted here.
 */
import type { StudyAndDrawingHooks } from '../model/types';
import { type PaintFrame, runOrLogErrorOnce } from './paint-frame';
import { paintTradeMarks } from './paint-trade-marks';
import { paintGrid, paintLastValueLabel, paintReferenceLines, paintTickLabels } from './paint-scales';
import { paintSeries } from './paint-series';
import { paintInsidePlot } from './canvas-shapes';

/**
 * Paints everything on a chart that doesn't follow the pointer. `isManualScale` is true if the user has changed the
 * price scale. Values can then be outside the plot, so they are clipped.
 */
export function paintChart(frame: PaintFrame, kit: StudyAndDrawingHooks | null, isManualScale: boolean): void {
  const { ctx, layout, plotData, i0, i1, th: colours } = frame;
  const candles = plotData.shape === 'candles' || plotData.shape === 'line' ? plotData.points : [];
  const paintOnPlot = (layer: () => void): void =>
    paintInsidePlot(ctx, layout, layout.padT, layout.plotH, () => runOrLogErrorOnce(layer));

  paintInsidePlot(ctx, layout, isManualScale ? layout.padT : 0, isManualScale ? layout.plotH : layout.h, () => {
    paintGrid(frame);
    if (kit) paintOnPlot(() => kit.drawUnder?.(ctx, layout, candles, i0, i1));
    paintSeries(frame);
    if (kit) paintOnPlot(() => kit.drawPrice?.(ctx, layout, candles, i0, i1));
    if (plotData.data.marks?.length) paintOnPlot(() => paintTradeMarks(frame, candles));
  });
  if (layout.paneH > 0) runOrLogErrorOnce(() => kit?.drawPanes?.(ctx, layout, candles, i0, i1, colours));
  paintLastValueLabel(frame);
  paintReferenceLines(frame);
  const indicatorAndDrawingLabelYs = kit?.drawAxis?.(ctx, layout, frame.formatValue) ?? [];
  paintTickLabels(frame, indicatorAndDrawingLabelYs);
}
