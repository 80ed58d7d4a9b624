import { charts } from '../../charts/charts';
import type { SparklineCanvas } from '../../foundation/ui/tips/sparkline-tooltips';
import { $ } from '../../foundation/ui/elements';

/** What each canvas shows. */
const drawn = new WeakMap<HTMLCanvasElement, string>();

export interface SparklineStyle {
  color: string;
  /** How many decimals of the values can be seen to move. */
  decimals?: number;
  area?: boolean;
}

/** Draws a line beside a figure, unless it would look as it does already. */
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
  // What nobody can see in the figure beside it isn't blown up to the line's height.
  const flat = values.length > 1 && seen.every((value) => value === seen[0]);
  charts.spark(canvas, flat ? values.map(() => first) : values, color, { area: area && !flat });
}

/** A line that hangs in the open sky: nothing under it, and a dot at its end for now. */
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
