import { charts } from '../../charts/charts';
import type { SparklineCanvas } from '../../foundation/ui/tips/sparkline-tooltips';
import { $ } from '../../foundation/ui/elements';

/** What each canvas shows at the moment, so that an unchanged line isn't drawn again. */
const drawnSparklines = new WeakMap<HTMLCanvasElement, string>();

export interface SparklineStyle {
  color: string;
  /**
   * The number of decimals of the figure beside the line. If the line changes by less than the figure can show, it is
   * drawn flat.
   */
  decimals?: number;
  area?: boolean;
}

/** Draws a sparkline, unless the canvas already shows the same one. */
export function drawSparkline(
  canvas: HTMLCanvasElement | null,
  values: readonly number[],
  { color, decimals = 2, area = true }: SparklineStyle,
): void {
  if (!canvas) return;
  const roundedValues = values.map((value) => Math.round(value * 10 ** decimals));
  const key = [roundedValues.length, ...roundedValues, color, canvas.clientWidth, canvas.clientHeight].join();
  if (drawnSparklines.get(canvas) === key) return;
  drawnSparklines.set(canvas, key);
  const [first = 0] = values;
  // If the figure beside the line doesn't visibly change, the line is drawn flat instead of being stretched to the full
  // height.
  const isFlat = values.length > 1 && roundedValues.every((value) => value === roundedValues[0]);
  charts.spark(canvas, isFlat ? values.map(() => first) : values, color, { area: area && !isFlat });
}

/**
 * Draws a small chart without a filled area and with a dot at its end. Such charts are used on the card with the total,
 * which has no background.
 */
export function drawSparklineWithEndDot(
  container: HTMLElement | null,
  values: readonly number[],
  style: SparklineStyle,
): void {
  const canvas = container?.querySelector<SparklineCanvas>('canvas');
  const endDot = $('i', container ?? undefined);
  if (!container || !canvas || !endDot) return;
  drawSparkline(canvas, values, { ...style, area: false });
  const endPoint = canvas._spk?.pts.at(-1);
  endDot.hidden = !endPoint;
  endDot.style.color = style.color;
  if (endPoint) endDot.style.transform = `translateY(${(canvas.offsetTop + endPoint[1]).toFixed(1)}px)`;
}
