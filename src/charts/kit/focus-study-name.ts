import type { Chart, Point } from '../model/types';

/** A tap on an indicator's name brings out its buttons. The name lets every other touch through to the chart. */
export function focusStudyNameAt({ canvas, el }: Chart, { x, y }: Point): boolean {
  const box = canvas.getBoundingClientRect();
  const name = [...el.querySelectorAll<HTMLElement>('.cki-label')].find((label) => {
    const { left, right, top, bottom } = label.getBoundingClientRect();
    return box.left + x >= left && box.left + x <= right && box.top + y >= top && box.top + y <= bottom;
  });
  name?.focus({ preventScroll: true });
  return name !== undefined;
}
