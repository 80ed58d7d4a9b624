/** The lettering of the big screen and the boards: the text after a goal, its blinking, and the font size that fits. */
import { SANS_FONT_STACK } from '../../../foundation/text/fonts';
import { T } from '../../../foundation/i18n';
import type { CanvasContext } from '../../stage/canvas';

/**
 * The data for announcing a goal. `conceded` is true when the other side has scored. `t` is the time in seconds, by
 * which the text blinks.
 */
export interface GoalAnnouncement {
  conceded: boolean;
  t: number;
}

export const getGoalText = ({ conceded }: GoalAnnouncement): string => (conceded ? T('ГОЛ СОПЕРНИКА') : T('ГОЛ!'));

/**
 * Whether a blinking text shows its second colour. The colour changes `rate` times per second. `ahead` shifts the text
 * by this many changes, so that neighbouring boards differ.
 */
export const isSecondBlinkColour = ({ t }: GoalAnnouncement, rate: number, ahead = 0): boolean =>
  (Math.floor(t * rate) + ahead) % 2 === 1;

const SMALLEST = 4;

/**
 * Sets the largest font size, up to `size`, in which the text fits into `width`, and returns this size. The size is at
 * least 4 pixels, even if the text is then too wide.
 */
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
