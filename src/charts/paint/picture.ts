/** Paints everything that doesn't follow the pointer, from the bottom to the top. */
import type { ChartKitHooks } from '../model/types';
import { type PaintFrame, safe } from './frame';
import { drawMarks } from './marks';
import { paintGrid, paintLastValueTag, paintRefLines, paintScaleTexts } from './scales';
import { paintSeries } from './series';
import { paintInsidePlot } from './shapes';

/** `isManualScale`: the user has moved the price scale, so values may be outside the plot and are clipped. */
export function paintChart(frame: PaintFrame, kit: ChartKitHooks | null, isManualScale: boolean): void {
  const { ctx, layout, plotted: plotData, i0, i1, th } = frame;
  const candles = plotData.shape === 'candles' || plotData.shape === 'line' ? plotData.points : [];
  const paintOnPlot = (layer: () => void): void =>
    paintInsidePlot(ctx, layout, layout.padT, layout.plotH, () => safe(layer));

  paintInsidePlot(ctx, layout, isManualScale ? layout.padT : 0, isManualScale ? layout.plotH : layout.h, () => {
    paintGrid(frame);
    if (kit) paintOnPlot(() => kit.drawUnder?.(ctx, layout, candles, i0, i1));
    paintSeries(frame);
    if (kit) paintOnPlot(() => kit.drawPrice?.(ctx, layout, candles, i0, i1));
    if (plotData.data.marks?.length) paintOnPlot(() => drawMarks(frame, candles));
  });
  if (layout.paneH > 0) safe(() => kit?.drawPanes?.(ctx, layout, candles, i0, i1, th));
  paintLastValueTag(frame);
  paintRefLines(frame);
  const kitTags = kit?.drawAxis?.(ctx, layout, frame.label) ?? [];
  paintScaleTexts(frame, kitTags);
}
