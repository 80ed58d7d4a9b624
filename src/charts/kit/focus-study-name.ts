import type { Chart, Point } from '../model/types';

/**
 * On touch screens a tap on an indicator's name focuses it, which shows its buttons. The name itself lets touches
 * through, so that the chart can be panned there.
 */
export function focusStudyNameAt({ canvas, el }: Chart, { x, y }: Point): boolean {
  const box = canvas.getBoundingClientRect();
  const name = [...el.querySelectorAll<HTMLElement>('.cki-label')].find((label) => {
    const { left, right, top, bottom } = label.getBoundingClientRect();
    return box.left + x >= left && box.left + x <= right && box.top + y >= top && box.top + y <= bottom;
  });
  name?.focus({ preventScroll: true });
  return name !== undefined;
}
