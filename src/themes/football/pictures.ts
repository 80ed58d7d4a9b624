import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import type { Cell } from '../scene/cell';
import type { PictureCamera } from '../scene/projection';

const series = (name: string, count: number): string[] => Array.from({ length: count }, (_, at) => `${name}${at}`);

/** Returns the place of each player's picture on the sprite sheet, where all pictures stand in one row. */
function cells(): Record<string, Cell> {
  const names = [
    ...series('home-run', 6),
    ...series('away-run', 6),
    'keeper-ready',
    ...series('keeper-dive', 3),
    ...series('home-cheer', 2),
    ...series('away-cheer', 2),
    ...series('ref-card', 2),
    ...series('ref-run', 6),
  ];
  const placed: Record<string, Cell> = {};
  let x = 0;
  for (const name of names) {
    const width = name.includes('dive') ? 192 : 96;
    placed[name] = [x, 0, width, 144];
    x += width;
  }
  return placed;
}

/**
 * The camera of the stadium's pictures, and where each player is on the sprite sheet. The scripts in `art/fb3d` make
 * the pictures with these values.
 */
export const STADIUM_PICTURES: PictureCamera & { sprites: Record<string, Cell> } = {
  view: [-1.0, -0.62, 0.62, 1.3],
  f: 800,
  w: 1296,
  h: 1536,
  /**
   * The camera's position, and below it the point at which the camera looks. Both are in metres: x across the pitch
   * from the goal's centre, y up, z from the goal line toward the camera.
   */
  eye: [-3, 9, 50],
  tgt: [0, 1.5, 2],
  sprites: cells(),
};

QZ.FB3D = STADIUM_PICTURES;
QZ.fbThumb = () => html`<img src="img/fb3d/thumb.webp" alt="">`;
