/** The two groups of floodlights: their halos, their beams, and their reflections on wet grass. */
import type { Point3D } from '../../scene/projection';
import {
  createFadingStops,
  fillGlow,
  addLine,
  type CanvasContext,
  drawAt,
  drawAsLight,
  addColourStops,
} from '../../stage/canvas';
import { type Camera, projectPoint } from '../camera';

const WARM_WHITE = '255, 246, 220';
/** The width of a group of floodlights, in metres. */
const BANK_WIDTH = 7.2;

export function drawHalo(pen: CanvasContext, camera: Camera, bank: Point3D, light: number): void {
  const [x, y, perMetre] = projectPoint(camera, bank);
  drawAsLight(pen, false, () =>
    fillGlow(pen, x, y, 0, 3.4 * BANK_WIDTH * perMetre, [
      [0, WARM_WHITE, 0.6 * light],
      [0.2, WARM_WHITE, 0.2 * light],
      [1, WARM_WHITE, 0],
    ]),
  );
}

export function drawBeam(pen: CanvasContext, camera: Camera, bank: Point3D, opacity: number): void {
  const [x, y, perMetre] = projectPoint(camera, bank);
  const { gx, gy } = camera;
  const aim = gx + (x < gx ? -60 : 60);
  const half = 0.4 * BANK_WIDTH * perMetre;
  drawAsLight(pen, false, () => {
    pen.fillStyle = addColourStops(
      pen.createLinearGradient(x, y, aim, gy + 120),
      createFadingStops(WARM_WHITE, opacity),
    );
    pen.beginPath();
    addLine(pen, x - half, y, x + half, y, aim + 140, gy + 160, aim - 140, gy + 160);
    pen.fill();
  });
}

/**
 * Draws the reflection of a group of floodlights on wet grass. The glow is flattened, so that it seems to lie on the
 * ground.
 */
export function drawGleam(pen: CanvasContext, camera: Camera, bank: Point3D, wetness: number): void {
  const x = 0.9 * projectPoint(camera, bank)[0] + 0.1 * camera.gx;
  drawAt(
    pen,
    x,
    camera.gy + 40,
    0,
    () => fillGlow(pen, 0, 0, 0, 90, createFadingStops(WARM_WHITE, 0.24 * wetness)),
    1,
    0.5,
  );
}
