/**
 * Draws the marks of trades on a chart: a letter in a small box, with an arrow to the price. All marks share one
 * canvas, and one invisible SVG shape receives the clicks, because hundreds of separate elements that move with every
 * candle would make drawing slow.
 */
import type { ChartLayout } from '../../../charts/model/types';
import { type ChartColours, getChartColors } from '../../../charts/paint/theme-colours';
import { RestorableCanvas } from '../../../charts/paint/restorable-canvas';
import { getChartFont } from '../../../charts/paint/chart-font';
import { html } from '../../../foundation/text/markup';
import type { Fill } from '../../account/types';
import { SIDE_LETTERS } from './trade-texts';
import { createElementFromMarkup } from '../../../foundation/ui/elements';

export const TRADE_MARK_SIZE = { w: 14, h: 28 };

const MARK_SHAPES = {
  buy: 'M7 0l4 6H8v8h3q3 0 3 3v8q0 3-3 3H3q-3 0-3-3v-8q0-3 3-3h3V6H3z',
  sell: 'M7 28l4-6H8v-8h3q3 0 3-3V3q0-3-3-3H3Q0 0 0 3v8q0 3 3 3h3v8H3z',
};

/** A trade's mark with the position of its upper left corner. */
export interface PlacedTradeMark {
  fill: Fill;
  x: number;
  y: number;
}

export class TradeMarkCanvas {
  readonly clickArea = createElementFromMarkup(
    html`<svg class="ct-marks" aria-hidden="true"><title></title><path/></svg>`,
  );
  private readonly canvas = document.createElement('canvas');
  private readonly surface = new RestorableCanvas(this.canvas);
  private marks: readonly PlacedTradeMark[] = [];
  private paintedKey = '';
  private warningColor = '';
  private colors: ChartColours | null = null;

  constructor(layer: HTMLElement) {
    this.canvas.className = 'ct-marks';
    this.canvas.hidden = true;
    layer.append(this.canvas, this.clickArea);
  }

  /** Returns the topmost mark under the pointer. */
  findMarkAt({ clientX, clientY }: MouseEvent): PlacedTradeMark | undefined {
    const { left, top } = this.clickArea.getBoundingClientRect();
    const [px, py] = [clientX - left, clientY - top];
    // The margin of 1 px is needed because pointer positions are whole pixels.
    return this.marks.findLast(
      ({ x, y }) => px > x - 1 && px < x + TRADE_MARK_SIZE.w + 1 && py > y - 1 && py < y + TRADE_MARK_SIZE.h + 1,
    );
  }

  /** Draws the marks. Later ones cover earlier ones. */
  show(marks: readonly PlacedTradeMark[], { w, h }: Pick<ChartLayout, 'w' | 'h'>): void {
    this.marks = marks;
    const shape = marks
      .map(({ x, y }) => `M${x} ${y}h${TRADE_MARK_SIZE.w}v${TRADE_MARK_SIZE.h}h${-TRADE_MARK_SIZE.w}z`)
      .join('');
    const paintKey = shape && `${w} ${h} ${marks.at(-1)?.fill.id} ${shape}`;
    const colors = getChartColors();
    if (paintKey === this.paintedKey && colors === this.colors) return;
    if (colors !== this.colors)
      this.warningColor = getComputedStyle(document.documentElement).getPropertyValue('--warn');
    [this.paintedKey, this.colors] = [paintKey, colors];
    this.clickArea.lastElementChild?.setAttribute('d', shape);
    this.canvas.hidden = !shape;
    const ctx = shape && this.surface.clearAndResize(w, h);
    if (ctx) this.paint(ctx, colors);
  }

  private paint(ctx: CanvasRenderingContext2D, { pos, neg, onPos, onNeg }: ChartColours): void {
    const outlines = { buy: new Path2D(MARK_SHAPES.buy), sell: new Path2D(MARK_SHAPES.sell) };
    Object.assign(ctx, { font: getChartFont(700, 10), textAlign: 'center' });
    for (const { fill, x, y } of this.marks) {
      const buy = fill.side === 'buy';
      ctx.translate(x, y);
      ctx.fillStyle = fill.liq ? this.warningColor : buy ? pos : neg;
      ctx.fill(outlines[fill.side]);
      ctx.fillStyle = buy ? onPos : onNeg;
      ctx.fillText(SIDE_LETTERS[fill.side], TRADE_MARK_SIZE.w / 2, buy ? 24.5 : 10.5);
      ctx.translate(-x, -y);
    }
  }
}
