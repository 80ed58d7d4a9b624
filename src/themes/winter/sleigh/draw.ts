/** Draws the sleigh and its gifts. */
import { fading, glow, placed, stamp, type Pen, type Picture } from '../../stage/brush';
import { pieces } from '../sheet';
import { DRAWN_WIDTH, drawnFrames, drawnGift } from './drawn-sleigh';
import { sleighAt, type Flight, type Gift } from './flight';

export interface Gallop {
  frames: Picture[];
  width: number;
}

const FRAME_MS = 110;
let drawn: Picture[] | undefined;

/**
 * The frames of the galloping reindeer. A flight uses the same frames to its end, even if the sprite sheet is loaded
 * meanwhile.
 */
export function gallop(): Gallop {
  const frames = pieces('santa');
  return frames ? { frames, width: 427 } : { frames: (drawn ??= drawnFrames()), width: DRAWN_WIDTH };
}

export function drawSleigh(pen: Pen, flight: Flight, { frames }: Gallop, night: number, now: number): void {
  const { dir, width, height } = flight;
  const { x, y } = sleighAt(flight, now);
  const [middleX, middleY] = [x + width / 2, y + height / 2];
  const frame = frames[Math.floor(now / FRAME_MS) % frames.length];
  if (night > 0.4) glow(pen, middleX, middleY, 4, 0.6 * width, fading('255, 236, 170', 0.16 * night));
  if (frame) placed(pen, middleX, middleY, 0, () => pen.drawImage(frame, -width / 2, -height / 2, width, height), dir);
}

export function drawGifts(pen: Pen, gifts: readonly Gift[]): void {
  for (const { x, y, rot, size, wrap, picture } of gifts) {
    const piece = pieces('gift')?.[picture];
    placed(pen, x, y, rot, () => (piece ? stamp(pen, piece, 1.6 * size, 1) : drawnGift(pen, size, ...wrap)));
  }
}
