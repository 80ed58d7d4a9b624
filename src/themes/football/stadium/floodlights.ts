/** The two groups of floodlights: their halos, their beams, and their reflections on wet grass. */
import type { Point } from '../../scene/projection';
import { fading, glow, line, type Pen, placed, shining, stopped } from '../../stage/brush';
import { type Camera, project } from '../camera';

const WARM_WHITE = '255, 246, 220';
/** In metres. */
const BANK_WIDTH = 7.2;

export function drawHalo(pen: Pen, camera: Camera, bank: Point, light: number): void {
  const [x, y, perMetre] = project(camera, bank);
  shining(pen, false, () =>
    glow(pen, x, y, 0, 3.4 * BANK_WIDTH * perMetre, [
      [0, WARM_WHITE, 0.6 * light],
      [0.2, WARM_WHITE, 0.2 * light],
      [1, WARM_WHITE, 0],
    ]),
  );
}

export function drawBeam(pen: Pen, camera: Camera, bank: Point, opacity: number): void {
  const [x, y, perMetre] = project(camera, bank);
  const { gx, gy } = camera;
  const aim = gx + (x < gx ? -60 : 60);
  const half = 0.4 * BANK_WIDTH * perMetre;
  shining(pen, false, () => {
    pen.fillStyle = stopped(pen.createLinearGradient(x, y, aim, gy + 120), fading(WARM_WHITE, opacity));
    pen.beginPath();
    line(pen, x - half, y, x + half, y, aim + 140, gy + 160, aim - 140, gy + 160);
    pen.fill();
  });
}

/** The reflection of a floodlight. It is flat, so that it lies on the grass. */
export function drawGleam(pen: Pen, camera: Camera, bank: Point, wetness: number): void {
  const x = 0.9 * project(camera, bank)[0] + 0.1 * camera.gx;
  placed(pen, x, camera.gy + 40, 0, () => glow(pen, 0, 0, 0, 90, fading(WARM_WHITE, 0.24 * wetness)), 1, 0.5);
}
