import { QZ } from '../../foundation/qz';

/** What each canvas shows. */
const drawn = new WeakMap<HTMLCanvasElement, string>();

const EQUAL = 1e-9;

export interface LineLook {
  color: string;
  /** How many decimals of the values can be seen to move. */
  decimals?: number;
  area?: boolean;
}

/** Draws a line beside a figure, unless it would look as it does already. */
export function lineOnce(canvas: HTMLCanvasElement | null, values: readonly number[], { color, decimals = 2, area = true }: LineLook): void {
  if (!canvas) return;
  const seen = values.map((value) => Math.round(value * 10 ** decimals));
  const key = [seen.length, ...seen, color, canvas.clientWidth, canvas.clientHeight].join();
  if (drawn.get(canvas) === key) return;
  drawn.set(canvas, key);
  const [first = 0] = values;
  const flat = values.length > 1 && values.every((value) => Math.abs(value - first) < EQUAL);
  QZ.charts?.spark(canvas, values, color, { area: area && !flat });
}
