/**
 * Paints the frames of a chart: the legend, the picture with everything that doesn't follow the pointer, and the
 * crosshair over it.
 */
import { html, type Markup } from '../../foundation/text/markup';
import type { ChartState } from '../model/chart-state';
import { layOutChartFrame } from '../model/prepare-frame';
import { renderTradeMarksLegend } from '../model/legend';
import type { Candle, StudyAndDrawingHooks } from '../model/types';
import { getChartColors } from './theme-colours';
import { type ChartElements, setVisible } from './chart-elements';
import type { PaintFrame } from './paint-frame';
import { ChartLegend } from './chart-legend';
import { paintChart } from './paint-chart';
import { paintCrosshair, paintMeasuredRange, shadeBarsAfter } from './paint-crosshair';
import { getTopReferenceLabelsHeight } from './paint-scales';
import { RestorableCanvas } from './restorable-canvas';
import { getChartFont, getChartFontSize } from './chart-font';

type PaintedChart = ChartState & { legendHtml(index: number): Markup };

export class ChartPainter {
  readonly legend: ChartLegend;
  private readonly canvas: RestorableCanvas;
  /** The frame whose picture is on the canvas, or null if it must be painted again. */
  private frame: PaintFrame | null = null;

  constructor(
    private readonly chart: PaintedChart,
    private readonly elements: ChartElements,
  ) {
    this.legend = new ChartLegend(elements.legend);
    this.canvas = new RestorableCanvas(elements.canvas);
  }

  /** Makes the next frame paint everything, and not only the crosshair. */
  invalidatePicture(): void {
    this.frame = null;
  }

  paint(w: number, h: number): void {
    const { chart, elements } = this;
    const kit = (chart.kind === 'price' && chart.kit) || null;
    kit?.frameStart?.();
    // The points are candles wherever they are used as such, because only price charts have a kit.
    const candles = chart.points() as Candle[];
    const n = candles.length;
    if (n === 0) return this.paintEmptyChart(w, h, kit);

    const cross = chart.cross && chart.cross.i >= 0 && chart.cross.i < n ? chart.cross : null;
    const focus = cross?.i ?? n - 1;
    const measured = chart.measureInfo();
    const legend = measured?.html ?? [
      chart.legendHtml(focus),
      kit?.eventLegend?.(focus, candles),
      cross && chart.kind === 'price' && renderTradeMarksLegend(chart.getPlotData(), focus),
    ];
    const frame = this.paintPicture(w, h, this.legend.write(html`${legend}`, w), kit);
    if (!frame) return;

    kit?.syncPaneControls?.(frame.layout, candles, focus);
    const studyList = kit?.syncStudies && elements.getStudyList();
    if (studyList) kit.syncStudies?.(studyList, focus, candles, frame.layout.padT + getTopReferenceLabelsHeight(frame));
    elements.placeButtons(frame.layout, (chart.vp?.right ?? n) < n - 2.5, chart.yManual !== null);

    const picked = chart.picking?.i ?? null;
    if (measured || picked !== null || cross) this.canvas.savePicture();
    if (measured) paintMeasuredRange(frame, measured);
    if (picked !== null) shadeBarsAfter(frame, picked);
    if (cross) paintCrosshair(frame, cross, kit);
  }

  /**
   * Makes sure that the canvas shows the picture without the crosshair, and returns the picture's frame. The last
   * picture is reused if it is still valid. Returns null if the canvas can't be painted.
   */
  private paintPicture(w: number, h: number, padT: number, kit: StudyAndDrawingHooks | null): PaintFrame | null {
    const { chart, canvas, frame: last } = this;
    const colours = getChartColors();
    if (
      last?.th === colours &&
      last.layout.padT === padT &&
      last.layout.n === chart.points().length &&
      canvas.hasSize(w, h)
    ) {
      canvas.restorePicture();
      return last;
    }
    const ctx = canvas.clearAndResize(w, h);
    if (!ctx) return null;
    ctx.font = getChartFont(500);
    const preparedFrame = layOutChartFrame(chart, {
      w,
      h,
      padT,
      fontPx: getChartFontSize(),
      textWidth: (text) => ctx.measureText(text).width,
    });
    const frame = (this.frame = { ...preparedFrame, ctx, th: colours });
    chart.layout = preparedFrame.layout;
    paintChart(frame, kit, chart.yManual !== null);
    return frame;
  }

  private paintEmptyChart(w: number, h: number, kit: StudyAndDrawingHooks | null): void {
    this.canvas.clearAndResize(w, h);
    this.chart.layout = this.frame = null;
    kit?.syncPaneControls?.(null);
    this.legend.write(html``, w);
    this.elements.removeStudyList();
    setVisible(this.elements.toEnd, false);
    setVisible(this.elements.auto, false);
  }
}
