/** All that stays where it is while the pointer moves, from the ground up. */
import type { KitHooks } from '../model/types';
import { type Frame, safe } from './frame';
import { drawMarks } from './marks';
import { paintGrid, paintLastValue, paintRefLines, paintScaleTexts } from './scales';
import { paintSeries } from './series';
import { clipped } from './shapes';

/** `manual`: the scale was moved by hand, so the values may lie beyond the plot. */
export function paintPicture(frame: Frame, kit: KitHooks | null, manual: boolean): void {
  const { ctx, layout, plotted, i0, i1, th } = frame;
  const candles = plotted.shape === 'candles' || plotted.shape === 'line' ? plotted.points : [];
  const onPlot = (layer: () => void): void => clipped(ctx, layout, layout.padT, layout.plotH, () => safe(layer));

  clipped(ctx, layout, manual ? layout.padT : 0, manual ? layout.plotH : layout.h, () => {
    paintGrid(frame);
    if (kit) onPlot(() => kit.drawUnder?.(ctx, layout, candles, i0, i1));
    paintSeries(frame);
    if (kit) onPlot(() => kit.drawPrice?.(ctx, layout, candles, i0, i1));
    if (plotted.data.marks?.length) onPlot(() => drawMarks(frame, candles));
  });
  if (layout.paneH > 0) safe(() => kit?.drawPanes?.(ctx, layout, candles, i0, i1, th));
  paintLastValue(frame);
  paintRefLines(frame);
  const kitTags = kit?.drawAxis?.(ctx, layout, frame.label) ?? [];
  paintScaleTexts(frame, kitTags);
}
