import type { Chart, Point } from '../model/types';

/**
 * Focuses the indicator's name at this position of the chart, so that the buttons next to the name appear. Returns
 * false if there is no name. This is needed on touch screens, where the names receive no taps themselves, so that the
 * chart can be panned there.
 */
export function focusStudyLabelAt({ canvas, el }: Chart, { x, y }: Point): boolean {
  const box = canvas.getBoundingClientRect();
  const name = [...el.querySelectorAll<HTMLElement>('.cki-label')].find((label) => {
    const { left, right, top, bottom } = label.getBoundingClientRect();
    return box.left + x >= left && box.left + x <= right && box.top + y >= top && box.top + y <= bottom;
  });
  name?.focus({ preventScroll: true });
  return name !== undefined;
}
