import { clamp } from '../../../foundation/helpers';

/** So much of the box stays inside at the bottom. */
const HEAD = 40;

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
