// The list of all pictures, each with its view and its camera.
import { type PixelBox, PETERSBURG_PICTURES, type Wall } from '../../src/themes/petersburg/pictures';
import type { PictureCamera } from '../../src/themes/scene/projection';
import { bridge, bridgeLeaf } from './views/bridge';
import { neva } from './views/neva';
import { nevsky } from './views/nevsky';
import { palace } from './views/palace';
import { ship, tram } from './views/ship';
import { spas } from './views/spas';
import type { View } from './views/view';
import { yard } from './views/yard';

export interface Subject {
  name: string;
  /** Absent for a leaf of the bridge and for the ships. */
  wall?: Wall;
  view: View;
  camera: PictureCamera;
  /** The quality of the large WebP file. */
  quality: number;
}

/** Returns the camera that shows only one box of another camera's picture. */
function cropped(camera: PictureCamera, [x0, y0, x1, y1]: PixelBox): PictureCamera {
  const { f } = camera;
  const [left, top] = camera.view;
  return { ...camera, view: [left + x0 / f, top + y0 / f, left + x1 / f, top + y1 / f], w: x1 - x0, h: y1 - y0 };
}

const whole = (wall: Wall, view: View, quality: number): Subject => ({
  name: wall,
  wall,
  view,
  camera: PETERSBURG_PICTURES[wall],
  quality,
});
const { leaf1, leaf2 } = PETERSBURG_PICTURES.bridge.leaves;

export const SUBJECTS: readonly Subject[] = [
  whole('neva', neva, 85),
  { name: 'ship', view: ship, camera: cropped(PETERSBURG_PICTURES.neva, PETERSBURG_PICTURES.neva.ship), quality: 90 },
  { name: 'tram', view: tram, camera: cropped(PETERSBURG_PICTURES.neva, PETERSBURG_PICTURES.neva.tram), quality: 90 },
  whole('bridge', bridge, 80),
  { name: 'bridge-leaf1', view: bridgeLeaf(-1), camera: cropped(PETERSBURG_PICTURES.bridge, leaf1), quality: 92 },
  { name: 'bridge-leaf2', view: bridgeLeaf(1), camera: cropped(PETERSBURG_PICTURES.bridge, leaf2), quality: 92 },
  whole('palace', palace, 86),
  whole('spas', spas, 88),
  whole('nevsky', nevsky, 86),
  whole('yard', yard, 86),
];
