/** From the pointer to a price. */
import { roundPrice } from '../../../charts/model/short-numbers';
import type { Chart, ChartLayout } from '../../../charts/model/types';

/** In the canvas. */
export function getCanvasY({ canvas }: Chart, { clientY }: MouseEvent): number {
  return clientY - canvas.getBoundingClientRect().top;
}

/** `slack` reaches beyond the plot's upper and lower edge; a negative one stays inside them. */
export function isInPlot({ padT, plotH }: ChartLayout, y: number, slack = 0): boolean {
  return y >= padT - slack && y <= padT + plotH + slack;
}

export function getPriceAtY({ padT, plotH, lo, hi }: ChartLayout, y: number): number {
  return roundPrice(hi - ((y - padT) / plotH) * (hi - lo));
}

const places = new WeakMap<HTMLElement, string>();

/** Moves an element of the layer without a layout of the page, and not at all when it stands there already. */
export function translateElement(element: HTMLElement, x: number, y: number): void {
  const place = `translate(${Math.round(x)}px, ${Math.round(y)}px)`;
  if (places.get(element) === place) return;
  places.set(element, place);
  element.style.transform = place;
}
