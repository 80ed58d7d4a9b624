/** Paints the liquidation heat map under the candles, as a small image that is stretched over the plot. */
import { clamp } from '../../../foundation/helpers';
import type { LiquidationLevels } from '../maths/liquidation-levels';
import { type HeatGrid, renderHeatMapPixels } from '../maths/heat-map-pixels';
import { getStudyParams } from '../study-params';
import type { StudyFrame, ChartStudyState } from '../types';

/**
 * Upper limit for the number of grid columns, one for each candle index; a wider view gets no heat
 * map at all.
 */
const MAX_COLUMNS = 6000;

interface HeatMapImage {
  surface: HTMLCanvasElement;
  heat: LiquidationLevels;
  /**
   * All values of the grid joined into one string, so that a change of range, size or opacity
   * makes the picture outdated.
   */
  grid: string;
  /**
   * True if the renderer returned no pixels. The canvas may then still hold an older picture, so
   * it must not be drawn.
   */
  empty: boolean;
}

const images = new WeakMap<ChartStudyState, HeatMapImage>();

function getHeatMapImage(studyState: ChartStudyState, heat: LiquidationLevels, grid: HeatGrid): HeatMapImage {
  const cached = images.get(studyState);
  const gridKey = Object.values(grid).join();
  // The levels are compared by identity: a change made inside the same object would not repaint
  // the picture.
  if (cached?.heat === heat && cached.grid === gridKey) return cached;
  const surface = cached?.surface ?? document.createElement('canvas');
  const pixels = renderHeatMapPixels(heat, grid);
  if (pixels) {
    // Setting the size also clears the canvas, so nothing of the previous picture remains.
    Object.assign(surface, { width: grid.cols, height: grid.rows });
    surface.getContext('2d')?.putImageData(new ImageData(pixels, grid.cols), 0, 0);
  }
  const picture = { surface, heat, grid: gridKey, empty: !pixels };
  images.set(studyState, picture);
  return picture;
}

export function paintLiquidationHeatMap(
  studyState: ChartStudyState,
  { ctx, layout, i0 }: StudyFrame,
  heat: LiquidationLevels,
): void {
  const { plotW, plotH, padT, slot, lo, hi } = layout;
  // Levels that no candle has reached extend beyond the last candle to the plot's edge.
  const lastIndex = Math.min(
    heat.n - 1 + Math.ceil(plotW / Math.max(1, slot)),
    Math.ceil((studyState.chart.vp?.right ?? heat.n) + 0.5),
  );
  const cols = Math.max(i0, lastIndex) - i0 + 1;
  if (heat.levels.length === 0 || !(hi > lo) || cols > MAX_COLUMNS) return;
  // One row for about 3 pixels of height: a plot 370 pixels high gets 123 rows.
  const rows = clamp(Math.round(plotH / 3), 40, 240);
  const { surface, empty } = getHeatMapImage(studyState, heat, {
    first: i0,
    cols,
    rows,
    lo,
    hi,
    opacity: getStudyParams('liqheat').opacity,
  });
  if (empty) return;
  ctx.imageSmoothingEnabled = true;
  // Starts half a slot to the left, so that each column is centred on its candle.
  ctx.drawImage(surface, layout.X(i0) - slot / 2, padT, cols * slot, plotH);
}
