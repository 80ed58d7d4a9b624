/**
 * The paths of the pictures of the bull and the bear, which all face right, and of the frames of the splash screen's
 * animation.
 */
import { padToTwoDigits } from '../../foundation/helpers';

export const BULLS_SPRITES = {
  bull: 'img/bb3d/bull.webp',
  bullUp: 'img/bb3d/bull-up.webp',
  bear: 'img/bb3d/bear.webp',
  bearDown: 'img/bb3d/bear-down.webp',
};
export type Pose = keyof typeof BULLS_SPRITES;

export const DUEL_FRAME_COUNT = 20;
export const getDuelFrameUrl = (frame: number): string => `img/bb3d/duel-${padToTwoDigits(frame)}.webp`;
