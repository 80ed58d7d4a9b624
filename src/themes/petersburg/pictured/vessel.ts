/**
 * Draws the sailing ship and the passenger boat from pictures, in the current light and with a reflection in the river.
 */
import { projectToPixels } from '../../scene/projection';
import type { CanvasContext } from '../../stage/canvas';
import { createSurface } from '../../stage/surfaces';
import { PETERSBURG_PICTURES } from '../pictures';
import type { CityFrame, CityScene } from '../scene';
import { cityPictures, getPicturesInLight } from '../picture-supply';
import { SHIP_LIES, TRAM_LIES } from './anchors';
import { paintInLight } from './city';

const SHARPEST = 1.5;
const LIES = { ship: SHIP_LIES, tram: TRAM_LIES };
const BAND = 3;
/** How much of the vessel's height above the water is visible in its reflection, as a share from 0 to 1. */
const MIRRORED = 0.8;

/**
 * Returns a function that draws the vessel. `onLoaded` is called when pictures that were still loading have loaded or
 * failed, so that the caller can draw again.
 */
export function createVessel(name: keyof typeof LIES, onLoaded: () => void) {
  const [left, top, right, bottom] = PETERSBURG_PICTURES.neva[name];
  // The position of the middle of the keel in the picture of the river, and the number of pixels per metre there.
  const [keel, water, metre] = projectToPixels(PETERSBURG_PICTURES.neva, LIES[name]);
  const sprite = createSurface(0, 0, SHARPEST);
  let painted: { scene: CityScene; scale: number } | undefined;
  let awaited = '';

  function paint(scene: CityScene, scale: number): void {
    if (painted?.scene === scene && painted.scale === scale) return;
    painted = { scene, scale };
    const place = { x: 0, y: 0, w: (right - left) * scale, h: (bottom - top) * scale };
    sprite.resize(place.w, place.h);
    paintInLight(sprite.ctx, name, scene, place, cityPictures);
  }

  function mirror(pen: CanvasContext, waterline: number, t: number): void {
    const { canvas, ratio, width } = sprite;
    const depth = MIRRORED * waterline;
    for (let y = 0; y + BAND < depth; y += BAND) {
      const shift = Math.sin(0.5 * y + 1.6 * t) * (0.5 + 0.03 * y);
      const row = (waterline - y - BAND) * ratio;
      pen.globalAlpha = 0.5 * (1 - y / depth);
      pen.drawImage(canvas, 0, row, canvas.width, BAND * ratio, shift, waterline + y, width, BAND);
    }
    pen.globalAlpha = 1;
  }

  /**
   * Draws the vessel with the middle of its waterline at the origin and its bow to the right. Returns false if the
   * caller must draw a simple shape instead, because pictures are missing. Draws nothing while they are still loading.
   */
  return function drawVessel({ pen, scene, t }: CityFrame, perMetre: number): boolean {
    if (!scene.pictured) return false;
    const names = getPicturesInLight(name, scene).map(([picture]) => picture);
    const standing = cityPictures.getLoadingState(names);
    if (standing === 'failed') return false;
    if (standing === 'loading') {
      if (awaited !== names.join()) void cityPictures.waitUntilSettled(names).then(onLoaded);
      awaited = names.join();
      return true;
    }
    const scale = perMetre / metre;
    paint(scene, scale);
    const waterline = (water - top) * scale;
    pen.save();
    pen.translate((left - keel) * scale, -waterline);
    mirror(pen, waterline, t);
    pen.drawImage(sprite.canvas, 0, 0, sprite.width, sprite.height);
    pen.restore();
    return true;
  };
}

export type Vessels = Record<keyof typeof LIES, ReturnType<typeof createVessel>>;
