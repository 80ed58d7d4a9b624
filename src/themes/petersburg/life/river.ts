/**
 * Draws the boats on the Neva, which are a ship with scarlet sails and a passenger boat (the river tram), and the
 * torches of the Rostral Columns.
 */
import { clamp } from '../../../foundation/helpers';
import { createDownwardGradient, mixColours, formatColour } from '../../scene/colours';
import { fillGlow, type CanvasContext, drawAt, rgba } from '../../stage/canvas';
import { TORCHES } from '../pictured/anchors';
import type { Vessels } from '../pictured/vessel';
import type { CityFrame, CityScene } from '../scene';
import { fillRectangle, fillPolygon, strokePolyline } from './strokes';
import type { CityLife } from './world';

const SCARLET = '#F0302E';
/** Metres per unit of the drawn ship; `TRAM_UNIT` is the same for the river tram. */
const SHIP_UNIT = 0.42;
/**
 * A scale is in pixels per drawn unit, so dividing it by this gives pixels per metre, which is
 * what `drawBoats` passes to the vessels.
 */
const TRAM_UNIT = 0.3;
const CABIN_LIGHT = '255, 212, 140';
/** For each sail: the x of its mast, its upper edge, its height and half its width. */
const SAILS = [
  [-10, -50, 18, 14],
  [-10, -30, 22, 17],
  [12, -44, 16, 12],
  [12, -26, 20, 15],
] as const;

/**
 * These channels are `SCARLET` in decimal, so the reflection changes colour with the sails only if
 * both are edited.
 */
const mirrored = (alpha: number): string => rgba('240, 48, 46', alpha);

/**
 * Paints around the origin, with the waterline at y = 0 and the bow to the right. The masts come
 * before the sails, so that the cloth covers them.
 */
function paintShip(pen: CanvasContext, t: number, lit: number): void {
  const inLight = (colour: string): string => formatColour(mixColours(colour, '#0b0f18', 0.55 * lit));
  fillRectangle(pen, createDownwardGradient(pen, 10, 40, [0, mirrored(0.3)], [1, mirrored(0)]), -24, 10, 48, 30);
  fillPolygon(pen, inLight('#1d1512'), -34, 0, 34, 0, 26, 9, -26, 9);
  strokePolyline(pen, '#2a1e17', 1.6, -10, 0, -10, -52);
  strokePolyline(pen, '#2a1e17', 1.6, 12, 0, 12, -46);
  for (const [mast, top, high, half] of SAILS) {
    const cloth = pen.createLinearGradient(mast - half, 0, mast + half, 0);
    // The three colours fall at 0, 0.5 and 1 across the sail, which makes it bright in the middle
    // and dark at the edges, as if it were bulging.
    for (const [at, colour] of ['#9E1418', SCARLET, '#B21A1C'].entries()) cloth.addColorStop(at / 2, inLight(colour));
    pen.beginPath();
    pen.moveTo(mast - half, top);
    // Only the upper edge sways. Its control point moves by 1.5 units, and the middle of the curve
    // by half of that.
    pen.quadraticCurveTo(mast, top + 0.15 * high + 1.5 * Math.sin(2 * t), mast + half, top);
    pen.lineTo(mast + 0.9 * half, top + high);
    pen.quadraticCurveTo(mast, top + 1.12 * high, mast - 0.9 * half, top + high);
    pen.fillStyle = cloth;
    pen.fill();
  }
  fillPolygon(pen, inLight(SCARLET), 34, -2, 52, -2, 34, -26);
}

/**
 * The foam trails to the left, behind a boat that is heading right.
 */
function paintWake(pen: CanvasContext, lit: number): void {
  const foam = rgba('230, 236, 240', 0.35 - 0.2 * lit);
  strokePolyline(pen, foam, 1, -26, 0, -70, 5);
  strokePolyline(pen, foam, 1, -26, 1, -64, -3);
}

function paintTram(pen: CanvasContext, lit: number): void {
  if (lit > 0.2) fillRectangle(pen, rgba(CABIN_LIGHT, 0.18 * lit), -18, 1, 34, 10);
  fillPolygon(pen, '#e8e6df', -26, 0, 24, 0, 30, -5, -28, -5);
  fillRectangle(pen, '#20314a', -26, -2, 54, 2);
  fillRectangle(pen, '#d9d6cc', -18, -12, 32, 7);
  // The upper cabin takes the fill colour of the rectangle above, so nothing that changes the
  // colour may come between them.
  pen.fillRect(-14, -16, 18, 4);
  pen.fillStyle = lit > 0.2 ? rgba(CABIN_LIGHT, 0.6 + 0.4 * lit) : '#5a7088';
  for (let window = 0; window < 6; window++) pen.fillRect(5 * window - 16, -10.5, 3, 3);
}

const scaled = (pen: CanvasContext, scale: number, paint: () => void): void =>
  drawAt(pen, 0, 0, 0, paint, scale, scale);

/**
 * Returns the height of the waterline and the scale. With a picture, both come from projecting a
 * point on the river through its camera; at 3 pixels per metre the scale is 1.26. Without one, the
 * line lies 11 pixels below the horizon and the scale follows the width.
 */
function shipLine({ pictured, wall, width, horizon }: CityScene): [y: number, scale: number] {
  if (!pictured) return [horizon + 11, clamp(width / 420, 0.7, 1.4)];
  const [, y, perMetre] = pictured.cam.P([0, 0, wall === 'bridge' ? -150 : -120]);
  return [y, clamp(SHIP_UNIT * perMetre, 0.5, 2.2)];
}

function tramLine({ pictured, wall, width, height, horizon }: CityScene, lane: number): [y: number, scale: number] {
  // A higher lane lies lower in the window, nearer to the viewer. With a horizon of 360, a height
  // of 900 and a lane of 0.5, the boat floats at about 423.
  if (!pictured) return [horizon + 14 + 0.18 * (height - horizon) * lane, clamp(width / 420, 0.7, 1.3)];
  const [, y, perMetre] = pictured.cam.P([0, 0, wall === 'bridge' ? -110 - 70 * lane : -40 - 120 * lane]);
  return [y, clamp(TRAM_UNIT * perMetre, 0.4, 2.4)];
}

export function drawBoats(frame: CityFrame, { ship, tram }: CityLife, vessels: Vessels): void {
  const { pen, scene, t } = frame;
  if (ship) {
    const [y, scale] = shipLine(scene);
    drawAt(pen, ship.x, y + 1.3 * Math.sin(1.4 * t), 0, () => {
      // The vessel's own drawing comes first, and the simple painted ship appears only if that
      // call returns a falsy result. Both draw around the origin that `drawAt` has moved to the
      // waterline.
      if (!vessels.ship(frame, scale / SHIP_UNIT)) scaled(pen, scale, () => paintShip(pen, t, scene.lit));
    });
  }
  if (tram) {
    const [y, scale] = tramLine(scene, tram.lane);
    const sail = (): void => {
      scaled(pen, scale, () => paintWake(pen, scene.lit));
      if (!vessels.tram(frame, scale / TRAM_UNIT)) scaled(pen, scale, () => paintTram(pen, scene.lit));
    };
    // The direction serves as the horizontal scale: -1 mirrors the boat together with its wake, so
    // the foam stays behind it when it sails left.
    drawAt(pen, tram.x, y + 1.1 * Math.sin(1.8 * t + 0.02 * tram.x), 0, sail, tram.direction);
  }
}

function flames({ pictured, drawn }: CityScene): (readonly [x: number, y: number, scale: number])[] {
  if (drawn) return [330, 560].map((units) => [drawn.x0 + units * drawn.k, drawn.horizon - 119 * drawn.k, drawn.k]);
  if (!pictured) return [];
  // `P` is passed without its camera, so it must not depend on `this`, and it must tolerate the
  // index and the array that `map` adds.
  return TORCHES.map(pictured.cam.P).map(([x, y, perMetre]) => [x, y, clamp(0.55 * perMetre, 0.35, 2.2)]);
}

/**
 * The flicker sets the height of the flame as well as its brightness: between 0.6 and 1 the tip
 * rises from about 7 to 12 units. `lean` shifts only the tip.
 */
function paintFlame(pen: CanvasContext, flicker: number, lean: number): void {
  fillGlow(pen, 0, 0, 0, 22, [
    [0, '255, 170, 60', 0.5 * flicker],
    [1, '255, 120, 40', 0],
  ]);
  pen.beginPath();
  pen.moveTo(-4, 2);
  pen.quadraticCurveTo(-3, -8 * flicker, lean, -12 * flicker);
  pen.quadraticCurveTo(3, -8 * flicker, 4, 2);
  pen.fillStyle = rgba('255, 214, 120', 0.8 * flicker);
  pen.fill();
}

/** Draws the flames of the torches, which burn in the dark and, in the mood "gold", also by day. */
export function drawTorches({ pen, scene, cur, t }: CityFrame): void {
  if (scene.lit <= 0.4 && cur.gold <= 0.5) return;
  for (const [i, [x, y, scale]] of flames(scene).entries()) {
    // The product of two sines of different speed looks irregular and keeps the flicker between
    // 0.6 and 1. The index shifts the phases, so that the torches do not flicker in step.
    const flicker = 0.8 + 0.2 * Math.sin(9 * t + 2 * i) * Math.sin(5.3 * t + i);
    drawAt(pen, x, y, 0, () => paintFlame(pen, flicker, 1.5 * Math.sin(7 * t)), scale, scale);
  }
}
