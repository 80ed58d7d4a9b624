/** Where the trading window stands in its chart. */
import { clamp } from '../../../foundation/helpers';
import { finite } from '../../account/record';
import { remember, remembered } from './memory';

function room(pane: HTMLElement): [w: number, h: number] {
  const chart = pane.parentElement ?? pane;
  return [Math.max(0, chart.clientWidth - pane.offsetWidth), Math.max(0, chart.clientHeight - pane.offsetHeight)];
}

export function putAt(pane: HTMLElement, x: number, y: number): void {
  const [w, h] = room(pane);
  pane.style.left = `${Math.round(clamp(x, 0, w))}px`;
  pane.style.top = `${Math.round(clamp(y, 0, h))}px`;
}

/** Where the person has put it, else clear of what is taken at the left, if it fits beside that. */
export function seat(pane: HTMLElement, taken: number): void {
  const { x, y } = remembered();
  const [w, h] = room(pane);
  const left = taken > 0 && taken <= w ? taken : 14;
  putAt(pane, finite(x) ? x * w : left, finite(y) ? y * h : clamp(h, 40, 90));
}

/** From a press on the head until its release, the pointer keeps its place in the window. */
export function carry(pane: HTMLElement, head: HTMLElement, down: PointerEvent): void {
  const [dx, dy] = [pane.offsetLeft - down.clientX, pane.offsetTop - down.clientY];
  const carried = new AbortController();
  const { signal } = carried;
  const end = (): void => {
    const [w, h] = room(pane);
    carried.abort();
    pane.classList.remove('moving');
    remember({ x: pane.offsetLeft / Math.max(1, w), y: pane.offsetTop / Math.max(1, h) });
  };
  head.setPointerCapture(down.pointerId);
  pane.classList.add('moving');
  head.addEventListener('pointermove', ({ clientX, clientY }) => putAt(pane, clientX + dx, clientY + dy), { signal });
  for (const type of ['pointerup', 'pointercancel']) head.addEventListener(type, end, { signal });
}
