/** Where the bot's box stands over its chart. */
import { clamp } from '../../../foundation/helpers';

/** So much of the box stays inside at the bottom. */
const HEAD = 40;
const GAP = 8;
/** With less room under the trading window the form couldn't be used. */
const LEAST_ROOM = 280;

/** The box follows a drag of its head, inside its host. */
export function dragByHead(box: HTMLElement, host: HTMLElement): void {
  let grip: { x: number; y: number } | null = null;
  box.addEventListener('pointerdown', ({ target, button, pointerId, clientX, clientY }) => {
    if (button !== 0 || !(target instanceof Element) || !target.closest('.lb-head') || target.closest('button')) return;
    grip = { x: clientX - box.offsetLeft, y: clientY - box.offsetTop };
    box.setPointerCapture(pointerId);
  });
  box.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!grip) return;
    box.style.setProperty('--x', `${clamp(clientX - grip.x, 0, host.clientWidth - box.offsetWidth)}px`);
    box.style.setProperty('--y', `${clamp(clientY - grip.y, 0, host.clientHeight - HEAD)}px`);
  });
  box.addEventListener('lostpointercapture', () => (grip = null));
}

/** The trading window opens in the same corner: whenever it comes to lie under the box, the box steps below it. */
export function makeWay(box: HTMLElement, host: HTMLElement, chart: HTMLElement): MutationObserver {
  let known: Element | null = null;
  const step = (): void => {
    const pane = chart.querySelector('.tw');
    if (pane === known) return;
    known = pane;
    if (!pane) return;
    const [own, other, room] = [
      box.getBoundingClientRect(),
      pane.getBoundingClientRect(),
      host.getBoundingClientRect(),
    ];
    const covers = own.left < other.right && other.left < own.right && own.top < other.bottom && other.top < own.bottom;
    if (covers && room.bottom - other.bottom >= LEAST_ROOM)
      box.style.setProperty('--y', `${other.bottom - room.top + GAP}px`);
  };
  step();
  const watch = new MutationObserver(step);
  watch.observe(chart, { childList: true });
  return watch;
}
