/** The ship with scarlet sails, photographed with its city: in the light of the hour, and mirrored in the river. */
import { pixelOf } from '../../scene/projection';
import type { Pen } from '../../sky/brush';
import { createSurface } from '../../stage/surfaces';
import { SPB3D } from '../pictures';
import type { Frame, Scene } from '../scene';
import { album, inLight } from '../supply';
import { SHIP_LIES } from './anchors';
import { paintInLight } from './city';

const SHARPEST = 1.5;
const [LEFT, TOP, RIGHT, BOTTOM] = SPB3D.neva.ship;
/** The keel's middle in the river's picture, and the pixels of a metre there. */
const [KEEL, WATERLINE, PER_METRE] = pixelOf(SPB3D.neva, SHIP_LIES);
const BAND = 3;
/** The share of the ship that its reflection shows. */
const MIRRORED = 0.8;

/** Answers whether the ship is the picture's business: else it has to be drawn. `arrived` hears when it can be seen. */
export function createShip(arrived: () => void) {
  const sprite = createSurface(0, 0, SHARPEST);
  let painted: { scene: Scene; scale: number } | undefined;
  let awaited = '';

  function paint(scene: Scene, scale: number): void {
    if (painted?.scene === scene && painted.scale === scale) return;
    painted = { scene, scale };
    const place = { x: 0, y: 0, w: (RIGHT - LEFT) * scale, h: (BOTTOM - TOP) * scale };
    sprite.resize(place.w, place.h);
    paintInLight(sprite.ctx, 'ship', scene, place, album);
  }

  function mirror(pen: Pen, x: number, waterline: number, t: number): void {
    const { canvas, ratio, width } = sprite;
    const depth = MIRRORED * waterline;
    for (let y = 0; y + BAND < depth; y += BAND) {
      const shift = Math.sin(0.5 * y + 1.6 * t) * (0.5 + 0.03 * y);
      const row = (waterline - y - BAND) * ratio;
      pen.globalAlpha = 0.5 * (1 - y / depth);
      pen.drawImage(canvas, 0, row, canvas.width, BAND * ratio, x + shift, waterline + y, width, BAND);
    }
    pen.globalAlpha = 1;
  }

  /** `x` and `y`: the middle of its waterline. */
  return function drawShip({ pen, scene, t }: Frame, x: number, y: number, perMetre: number): boolean {
    const names = inLight('ship', scene).map(([name]) => name);
    const standing = album.standing(names);
    if (!scene.pictured || standing === 'failed') return false;
    if (standing === 'loading') {
      if (awaited !== names.join()) void album.settled(names).then(arrived);
      awaited = names.join();
      return true;
    }
    const scale = perMetre / PER_METRE;
    paint(scene, scale);
    const waterline = (WATERLINE - TOP) * scale;
    pen.save();
    pen.translate(x - (KEEL - LEFT) * scale, y - waterline);
    mirror(pen, 0, waterline, t);
    pen.drawImage(sprite.canvas, 0, 0, sprite.width, sprite.height);
    pen.restore();
    return true;
  };
}
