/** Paints the values of an indicator as lines, bars or filled areas within a horizontal band of the canvas. */
import { addAlpha } from '../../../foundation/pictures/colors';
import { clamp } from '../../../foundation/helpers';
import { drawHorizontalLine, paintInsidePlot, type StrokeStyle } from '../../paint/canvas-shapes';
import type { InputValues } from '../maths/formula-table';
import type { HorizontalBand, StudyFrame } from '../types';
import { getDownsampledIndexRuns } from './downsampling';

export function getDashPatternForStyle(style: string | undefined): number[] {
  return style === 'dashed' ? [7, 5] : style === 'dotted' ? [1.5, 3.5] : [];
}

interface BarStyle {
  width: number;
  opacity: number;
  upColor: string;
  downColor: string;
  isRising(index: number): boolean;
}

/**
 * Lines are cut off this many pixels outside their band instead of at its edge, so that the cut ends aren't visible.
 */
const CLIP_MARGIN = 8;

export class SeriesPlotter {
  constructor(
    readonly frame: StudyFrame,
    readonly band: HorizontalBand,
    readonly Y: (value: number) => number,
  ) {}

  /**
   * Runs `paint` with the canvas clipped to a horizontal band, by default that of this plotter, and restores the
   * canvas's state afterwards.
   */
  paintClipped(paint: () => void, { top, height }: HorizontalBand = this.band): void {
    paintInsidePlot(this.frame.ctx, this.frame.layout, top, height, paint);
  }

  downsample(values: InputValues, base?: number): number[][] {
    const { i0, i1, layout } = this.frame;
    return getDownsampledIndexRuns(values, { i0, i1, slot: layout.slot }, base);
  }

  /** Continues the current path of the canvas through the values at these indexes. */
  addLineTo(values: InputValues, indexes: readonly number[]): void {
    const { ctx, layout } = this.frame;
    for (const index of indexes) ctx.lineTo(layout.X(index), this.Y(values[index] ?? NaN));
  }

  /**
   * Adds a line to the current path without the parts outside the band. The canvas would otherwise compute all dashes
   * of those parts, which is slow.
   */
  private traceVisibleLine(values: InputValues, run: readonly number[]): void {
    const { ctx, layout } = this.frame;
    const [top, bottom] = [this.band.top - CLIP_MARGIN, this.band.top + this.band.height + CLIP_MARGIN];
    let x0 = NaN;
    let y0 = NaN;
    const xAt = (y: number, x1: number, y1: number): number => x0 + ((x1 - x0) * (y - y0)) / (y1 - y0);
    for (const index of run) {
      const x = layout.X(index);
      const y = this.Y(values[index] ?? NaN);
      const from = clamp(y0, top, bottom);
      const to = clamp(y, top, bottom);
      if (Number.isNaN(y0)) ctx.moveTo(x, to);
      else if (from !== to || y === to) {
        if (from !== y0) ctx.moveTo(xAt(from, x, y), from);
        ctx.lineTo(y === to ? x : xAt(to, x, y), to);
      }
      x0 = x;
      y0 = y;
    }
  }

  /** Strokes a line with gaps where values are missing. */
  strokeLine(values: InputValues, { color, width = 1, dash = [] }: StrokeStyle): void {
    const { ctx } = this.frame;
    ctx.beginPath();
    for (const run of this.downsample(values)) this.traceVisibleLine(values, run);
    ctx.strokeStyle = color;
    ctx.lineWidth = width;
    ctx.lineJoin = 'bevel';
    ctx.setLineDash(dash);
    ctx.stroke();
    ctx.setLineDash([]);
  }

  strokeLevel(value: number, color: string, dash: readonly number[]): void {
    drawHorizontalLine(this.frame.ctx, this.frame.layout, this.Y(value), { color, dash });
  }

  /** Fills a bar from 0 to each value, aligned with the bodies of the candles. */
  fillBars(values: InputValues, { width, opacity, upColor, downColor, isRising }: BarStyle): void {
    const { ctx, layout } = this.frame;
    const indexes = this.downsample(values, 0).flat();
    const zero = this.Y(0);
    for (const rising of [true, false]) {
      ctx.fillStyle = addAlpha(rising ? upColor : downColor, opacity);
      for (const index of indexes) {
        if (isRising(index) !== rising) continue;
        const value = values[index] ?? 0;
        const height = Math.max(1, Math.abs(this.Y(value) - zero));
        ctx.fillRect(
          Math.round(layout.X(index) - width / 2),
          value < 0 ? zero : zero - height,
          Math.round(width),
          height,
        );
      }
    }
  }
}

/** Returns a function that tells whether a candle closed at or above its open. */
export function createRisingCandleCheck({ points }: StudyFrame): (index: number) => boolean {
  return (index) => {
    const candle = points[index];
    return !candle || candle.c >= candle.o;
  };
}
