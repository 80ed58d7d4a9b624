/** Draws the splash screen if its pictures fail to load: a black drawbridge in front of a skyline of simple shapes. */
import { clamp } from '../../../foundation/helpers';
import { fillDisc, createFadingStops, fillGlow, type CanvasContext, drawAt, rgba } from '../../stage/canvas';
import type { Surface } from '../../stage/surfaces';
import { fillRectangle } from '../life/strokes';
import type { DrawnCity, SkyColours } from '../drawn-city';

const IRON = '#05080f';
const RAISED = (70 * Math.PI) / 180;
const BAND = 3;

/**
 * Paints the skyline on `back`, and returns a function that draws its reflection, the lamps and the moving bridge in
 * every frame.
 */
export function createDrawnSplash(back: Surface, city: DrawnCity, sky: SkyColours, horizon: number) {
  const { canvas, ratio, width, height } = back;
  const k = clamp(Math.min(width / 700, height / 1100), 0.45, 1.2);
  city.drawFarBank(back.ctx, { horizon, k, x0: (width - 1000 * k) / 2 }, sky);
  const [road, middle] = [0.765 * height, width / 2];
  const [gap, deck] = [Math.max(50, 0.13 * width), Math.max(7, 0.018 * width)];

  function drawReflection(pen: CanvasContext, t: number): void {
    pen.save();
    pen.globalAlpha *= 0.3;
    for (let y = 0; y < height - horizon; y += BAND) {
      const shift = Math.sin(0.1 * y + 1.8 * t) * (1 + 0.04 * y);
      pen.drawImage(
        canvas,
        0,
        (horizon - y - BAND) * ratio,
        canvas.width,
        BAND * ratio,
        shift,
        horizon + y,
        width,
        BAND,
      );
    }
    pen.restore();
  }

  function drawLamps(pen: CanvasContext): void {
    for (let x = 30; x < width; x += Math.max(60, width / 6)) {
      if (Math.abs(x - middle) < gap + 10) continue;
      fillRectangle(pen, IRON, x - 1, road - deck - 30, 2, 30);
      fillGlow(pen, x, road - deck - 33, 0, 16, createFadingStops('255, 214, 140', 0.55));
      pen.fillStyle = '#FFE2AA';
      fillDisc(pen, x, road - deck - 33, 2.6);
    }
  }

  /**
   * Draws one half of the drawbridge, which extends to the right from its pier at the origin. A red light blinks at its
   * end while the bridge is raised.
   */
  function drawLeaf(pen: CanvasContext, up: number, t: number): void {
    fillRectangle(pen, IRON, 0, -deck / 2, gap, deck);
    pen.fillRect(0, -deck / 2 - 6, gap, 1.6);
    pen.fillStyle = rgba('255, 90, 80', 0.5 + 0.5 * Math.abs(Math.sin(3 * t)));
    if (up > 0.05) fillDisc(pen, gap - 3, -deck / 2 - 5, 2.4);
  }

  return (pen: CanvasContext, up: number, t: number): void => {
    drawReflection(pen, t);
    drawLamps(pen);
    for (const side of [-1, 1]) {
      const pier = middle + side * gap;
      fillRectangle(pen, IRON, pier, road - deck, side * middle, deck);
      pen.fillRect(pier - 2 * side, road - deck - 2, 11 * side, height);
      drawAt(pen, pier, road - deck / 2, side * up * RAISED, () => drawLeaf(pen, up, t), -side);
    }
  };
}
