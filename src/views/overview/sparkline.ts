import { charts } from '../../charts/charts';
import type { SparklineCanvas } from '../../foundation/ui/tips/sparkline-tooltips';
import { $ } from '../../foundation/ui/elements';

/** What each canvas shows at the moment, so that an unchanged line isn't drawn again. */
const drawn = new WeakMap<HTMLCanvasElement, string>();

export interface SparklineStyle {
  color: string;
  /** The number of decimals with which the figure beside the line is shown. */
  decimals?: number;
  area?: boolean;
}

/** Draws the small chart beside a figure if it has changed. */
export function drawSparkline(
  canvas: HTMLCanvasElement | null,
  values: readonly number[],
  { color, decimals = 2, area = true }: SparklineStyle,
): void {
  if (!canvas) return;
  const seen = values.map((value) => Math.round(value * 10 ** decimals));
  const key = [seen.length, ...seen, color, canvas.clientWidth, canvas.clientHeight].join();
  if (drawn.get(canvas) === key) return;
  drawn.set(canvas, key);
  const [first = 0] = values;
  // If the figure beside the line doesn't visibly change, the line is drawn flat instead of being stretched to the full
  // height.
  const flat = values.length > 1 && seen.every((value) => value === seen[0]);
  charts.spark(canvas, flat ? values.map(() => first) : values, color, { area: area && !flat });
}

/** Draws a small chart without a filled area and with a dot at its end. It is used on the card without a background. */
export function drawOpenSparkline(place: HTMLElement | null, values: readonly number[], look: SparklineStyle): void {
  const canvas = place?.querySelector<SparklineCanvas>('canvas');
  const now = $('i', place ?? undefined);
  if (!place || !canvas || !now) return;
  drawSparkline(canvas, values, { ...look, area: false });
  const end = canvas._spk?.pts.at(-1);
  now.hidden = !end;
  now.style.color = look.color;
  if (end) now.style.transform = `translateY(${(canvas.offsetTop + end[1]).toFixed(1)}px)`;
}
