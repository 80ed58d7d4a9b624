// Checks for the pictures: their size, a transparent sky, and the opacity of the water, on which the app relies.
import type { Pixels, ExpectedFile } from '../studio/set';
import { HD_PICTURE_SCALE, type Wall } from '../../src/themes/petersburg/pictures';
import { projectToPixels, type Point3D } from '../../src/themes/scene/projection';
import type { Subject } from './subjects';
import { LIGHTS } from './tracer/weather';
import { LAMP_HEADS } from '../../src/themes/petersburg/pictured/anchors';
import { NAMED_POINTS } from './views/anchors';

/** A point of the picture, and the opacity from `least` to `most` that it must have there. */
type Probe = readonly [what: string, point: Point3D, least: number, most: number];

const sky = (point: Point3D): Probe => ['the sky', point, 0, 0];
const solid = (point: Point3D): Probe => ['solid ground', point, 236, 255];
const river = (point: Point3D): Probe => ['the river', point, 1, 235];
/** In the evening two pictures are laid over each other, and the canal must still count as water. */
const canal = (point: Point3D): Probe => ['the canal', point, 128, 166];

const PROBES: Record<Wall, readonly Probe[]> = {
  neva: [sky([0, 60, -200]), solid([0, 1, -200]), solid([-28, 20, -214]), solid([72, 20, -214]), river([0, 0, -120])],
  bridge: [sky([0, 70, -200]), solid([26, 4, -57]), solid([0, 1, -200]), river([0, 0, -70])],
  palace: [sky([-20, 35, -40]), solid([5, 20, -40]), solid([-5, 0, 7])],
  spas: [
    sky([30, 75, -85]),
    solid([0, 50, -85]),
    solid([9.6, 1.5, 20]),
    ...[38, 20, -20, -60].map((z) => canal([0, 0, z])),
  ],
  nevsky: [sky([0, 40, -60]), solid([3, 0, 30]), solid([0, 15, -440])],
  yard: [sky([0, 32, -10]), solid([1.5, 22, -10]), solid([0, 1.5, -16]), solid([0, 0, 0])],
};

const alphaAt = ({ width, data }: Pixels, x: number, y: number) =>
  data[(Math.floor(y) * width + Math.floor(x)) * 4 + 3];

function faultsOf({ wall, camera }: Subject, pixels: Pixels): string[] {
  const scale = pixels.width / camera.w;
  const rowIsClear = (y: number) => Array.from({ length: pixels.width }).every((_, x) => alphaAt(pixels, x, y) <= 1);
  const faults = (wall ? PROBES[wall] : []).flatMap(([what, point, least, most]) => {
    const [x, y] = projectToPixels(camera, point);
    const alpha = alphaAt(pixels, x * scale, y * scale);
    return alpha >= least && alpha <= most ? [] : [`has alpha ${alpha} in ${what} at ${point.join(', ')}`];
  });
  // Nothing may touch the upper or lower edge of a picture that ends inside the window or shows a moving part, because
  // users would see that it is cut off.
  const endsInView = !wall || wall === 'neva' || wall === 'bridge';
  if (endsInView && !(rowIsClear(0) && rowIsClear(pixels.height - 1))) faults.push('is cut by its upper or lower edge');
  return faults;
}

function marksOf({ wall, camera }: Subject, scale: number): ExpectedFile['marks'] {
  if (!wall) return undefined;
  const points = [...Object.entries(NAMED_POINTS[wall]), ...LAMP_HEADS[wall].map((head) => ['', head] as const)];
  return points.map(([label, point]) => {
    const [x, y] = projectToPixels(camera, point);
    return { x: x * scale, y: y * scale, label };
  });
}

export function listExpectedFiles(subject: Subject): ExpectedFile[] {
  return [1, HD_PICTURE_SCALE].flatMap((scale) =>
    LIGHTS.map((light) => ({
      path: `spb3d/${scale > 1 ? 'hd/' : ''}${subject.name}-${light}.webp`,
      width: subject.camera.w * scale,
      height: subject.camera.h * scale,
      marks: marksOf(subject, scale),
      faults: (pixels) => faultsOf(subject, pixels),
    })),
  );
}
