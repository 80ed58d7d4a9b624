/** Converts positions on the chart to prices, and moves elements to a position. */
import { roundPrice } from '../../../charts/model/short-numbers';
import type { Chart, ChartLayout } from '../../../charts/model/types';

export function getCanvasY({ canvas }: Chart, { clientY }: MouseEvent): number {
  return clientY - canvas.getBoundingClientRect().top;
}

/**
 * Whether a vertical position is inside the plot. `tolerance` extends the plot at the top and bottom; a negative value
 * shrinks it.
 */
export function isInPlot({ padT, plotH }: ChartLayout, y: number, tolerance = 0): boolean {
  return y >= padT - tolerance && y <= padT + plotH + tolerance;
}

export function getPriceAtY({ padT, plotH, lo, hi }: ChartLayout, y: number): number {
  return roundPrice(hi - ((y - padT) / plotH) * (hi - lo));
}

const transforms = new WeakMap<HTMLElement, string>();

/**
 * Moves an element over the chart with a CSS transform, so that the browser needn't compute the page's layout again.
 * Does nothing if the element is already there.
 */
export function translateElement(element: HTMLElement, x: number, y: number): void {
  const transform = `translate(${Math.round(x)}px, ${Math.round(y)}px)`;
  if (transforms.get(element) === transform) return;
  transforms.set(element, transform);
  element.style.transform = transform;
}
