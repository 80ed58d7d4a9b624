/**
 * Draws Santa's sleigh and the falling gifts with pictures from the sprite sheet, or as simple shapes until the sheet
 * is loaded.
 */
import {
  createFadingStops,
  fillGlow,
  drawAt,
  drawCentred,
  type CanvasContext,
  type CanvasPicture,
} from '../../stage/canvas';
import { getSprites } from '../sheet';
import { DRAWN_WIDTH, createGallopFrames, drawSimpleGift } from './drawn-sleigh';
import { getSleighPosition, type Flight, type Gift } from './flight';

export interface Gallop {
  frames: CanvasPicture[];
  width: number;
}

const FRAME_MS = 110;
let drawn: CanvasPicture[] | undefined;

/**
 * Returns the animation frames of the sleigh with its galloping reindeer. A flight keeps the frames with which it
 * began, even if the sprite sheet is loaded meanwhile.
 */
export function getGallop(): Gallop {
  const frames = getSprites('santa');
  return frames ? { frames, width: 427 } : { frames: (drawn ??= createGallopFrames()), width: DRAWN_WIDTH };
}

export function drawSleigh(pen: CanvasContext, flight: Flight, { frames }: Gallop, night: number, now: number): void {
  const { dir, width, height } = flight;
  const { x, y } = getSleighPosition(flight, now);
  const [middleX, middleY] = [x + width / 2, y + height / 2];
  const frame = frames[Math.floor(now / FRAME_MS) % frames.length];
  if (night > 0.4) fillGlow(pen, middleX, middleY, 4, 0.6 * width, createFadingStops('255, 236, 170', 0.16 * night));
  if (frame) drawAt(pen, middleX, middleY, 0, () => pen.drawImage(frame, -width / 2, -height / 2, width, height), dir);
}

export function drawGifts(pen: CanvasContext, gifts: readonly Gift[]): void {
  for (const { x, y, rot, size, wrap, picture } of gifts) {
    const piece = getSprites('gift')?.[picture];
    drawAt(pen, x, y, rot, () => (piece ? drawCentred(pen, piece, 1.6 * size, 1) : drawSimpleGift(pen, size, ...wrap)));
  }
}
