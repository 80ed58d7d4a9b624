/** The texts that the big screen and the boards show after a goal. */
import { SANS_FONT_STACK } from '../../../foundation/text/fonts';
import { T } from '../../../foundation/i18n';
import type { CanvasContext } from '../../stage/canvas';

/** A goal is being celebrated; `conceded` when the other side has scored. `t` is a running time in seconds. */
export interface GoalAnnouncement {
  conceded: boolean;
  t: number;
}

export const getGoalText = ({ conceded }: GoalAnnouncement): string => (conceded ? T('ГОЛ СОПЕРНИКА') : T('ГОЛ!'));

/** Whether a light that blinks `rate` times per second is in an odd phase. */
export const isOddPhase = ({ t }: GoalAnnouncement, rate: number, ahead = 0): boolean =>
  (Math.floor(t * rate) + ahead) % 2 === 1;

const SMALLEST = 4;

/** Sets the largest font size, up to `size`, in which the text fits into `width`, and returns it. */
export function fitFont(pen: CanvasContext, text: string, weight: number, size: number, width: number): number {
  // Very small letters need some space between them to be readable.
  const look = (px: number) => ({ font: `${weight} ${px}px ${SANS_FONT_STACK}`, letterSpacing: `${0.05 * px}px` });
  Object.assign(pen, look(size), { textAlign: 'center', textBaseline: 'middle' });
  const taken = pen.measureText(text).width;
  if (taken <= width) return size;
  const fitted = Math.max(SMALLEST, (size * width) / taken);
  Object.assign(pen, look(fitted));
  return fitted;
}
