/**
 * The paths of the pictures of the bull and the bear, which all face right, and of the frames of the splash screen's
 * animation.
 */
import { pad } from '../../foundation/helpers';

export const SPRITES = {
  bull: 'img/bb3d/bull.webp',
  bullUp: 'img/bb3d/bull-up.webp',
  bear: 'img/bb3d/bear.webp',
  bearDown: 'img/bb3d/bear-down.webp',
};
export type Pose = keyof typeof SPRITES;

export const FRAMES = 20;
export const frameUrl = (frame: number): string => `img/bb3d/duel-${pad(frame)}.webp`;
