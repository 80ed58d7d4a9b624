/*
 * Paints the grass and the white lines on it. `turf` works backwards from the picture: it asks the
 * camera which ground point each pixel shows, and adds `lighting` and `mowing` to choose a shade
 * between the dark and the bright green. The lines go the other way, from ground points through
 * the camera to outlines, and are filled on top. On the ground x runs across the pitch and z from
 * the goal line at 0 towards the viewer.
 */
import { getCloudNoise, noise, repeat } from '../brush/chance';
import { clamp, ease, lerp, parseHexColour } from '../brush/colour';
import { toward, type Point } from '../brush/outlines';
import { createCanvas, getPixels, withSettings, type CanvasContext } from '../brush/paper';
import { fillOutline } from '../brush/strokes';
import { BOARDS_Z, camera } from './site';

const TURF = { day: ['#1f6a2a', '#7cc04a'], night: ['#06301c', '#4cae4a'] } as const;
const WORN = parseHexColour('#8f9450');

/**
 * The brightness of the grass: mown stripes across the pitch, fainter ones along it, and the blades of grass, which
 * aren't visible far away.
 */
function mowing(x: number, z: number): number {
  // Multiplying by 22 and clamping turns the wave into flat stripes with short soft edges. They
  // change at multiples of 5.5, so edges fall on the lines at 5.5 and 16.5.
  const bands = clamp(Math.sin((z * Math.PI) / 5.5) * 22, -1, 1);
  const lanes = clamp(Math.cos((x * Math.PI) / 6.72) * 22, -1, 1);
  const [u, v] = [x + 200, z + 200];
  const near = ease(-5, 42, z);
  const patches = (getCloudNoise(u * 0.22, v * 0.22) - 0.5) * 0.14 + (noise(u * 3.1, v * 1.3) - 0.5) * 0.04;
  const blades = (noise(u * 13, v * 6) - 0.5) * 0.07 + (noise(u * 44 + v * 3, v * 15) - 0.5) * 0.17 * near;
  return 0.085 * bands + 0.022 * lanes + patches + blades;
}

function lighting(x: number, z: number, night: boolean): number {
  const byTheBoards = 0.2 * ease(-1.5, BOARDS_Z, z);
  if (!night) return 0.62 - 0.2 * ease(10, 48, z) - byTheBoards - 0.07 * ease(10, 45, Math.abs(x));
  // At night two pools of light overlap. At x = -11, z = 11 the first gives 1 and the second about
  // 0.27, so the level is 0.3 + 0.3 × 1.27 ≈ 0.68.
  const pool = (centre: number): number => Math.exp(-(((x - centre) / 20) ** 2) - ((z - 11) / 22) ** 2);
  return 0.3 + 0.3 * (pool(-11) + pool(12)) - byTheBoards;
}

function turf(width: number, height: number, scale: number, night: boolean): HTMLCanvasElement {
  const pen = createCanvas(width, height);
  const image = getPixels(pen);
  const [dark, bright] = TURF[night ? 'night' : 'day'];
  const [shade, sun] = [parseHexColour(dark), parseHexColour(bright)];
  // Rows above this one stay transparent. The canvas here has no scale of its own, so positions
  // are multiplied or divided by `scale` to convert between pixels and the camera's units.
  const firstRow = Math.floor(camera.see([60, 0, -9])[1] * scale);
  for (let at = firstRow * width; at < width * height; at++) {
    const [x, z] = camera.groundAt((at % width) / scale, Math.floor(at / width) / scale);
    const level = lighting(x, z, night) + mowing(x, z);
    // Two worn patches: a wide one in front of the goal and a round one near the penalty spot.
    const trodden = Math.exp(-((x / 2.6) ** 2) - ((z - 1.2) / 1.5) ** 2) + Math.exp(-(x ** 2) - (z - 11.2) ** 2);
    const wear = trodden > 0.01 ? trodden * 0.8 * noise((x + 200) * 3, (z + 200) * 2) : 0;
    for (const channel of [0, 1, 2] as const)
      image.data[4 * at + channel] = lerp(lerp(shade[channel], sun[channel], level), WORN[channel], wear);
    image.data[4 * at + 3] = 255;
  }
  pen.putImageData(image, 0, 0);
  return pen.canvas;
}

const arc = (centre: Point, radius: number, from: number, to: number): Point[] =>
  repeat(65, (step) => toward(centre, lerp(from, to, step / 64), radius));

const area = (half: number, depth: number): Point[] => [
  [-half, 0],
  [-half, depth],
  [half, depth],
  [half, 0],
];

/**
 * The first two entries keep only the sides of an area, since the touchlines run on out of the
 * picture. The arc from 37° to 143° starts at z = 11 + 9.15 × sin 37° ≈ 16.5, exactly where it
 * meets the penalty area.
 */
const MARKINGS: Point[][] = [
  area(34, 40).toReversed().slice(0, 2),
  area(34, 40).slice(0, 2),
  [
    [-34, 0],
    [34, 0],
  ],
  area(9.16, 5.5),
  area(20.16, 16.5),
  arc([0, 11], 9.15, 37, 143),
  arc([0, 11], 0.08, 0, 360),
  arc([0, 52.5], 9.15, 215, 325),
  arc([-34, 0], 1, 0, 90),
  arc([34, 0], 1, 90, 180),
];

/** A white line on the ground. Far away it is drawn wider than in reality, because it would be thinner than a pixel. */
function chalk(line: Point[]): string {
  const strips = line.slice(1).map(([toX, toZ], at) => {
    const [fromX, fromZ] = line[at] ?? [toX, toZ];
    const heading = (Math.atan2(toZ - fromZ, toX - fromX) * 180) / Math.PI;
    // A corner lies diagonally off the end of the line, so a strip is about 0.15 wide and reaches
    // 0.07 past its ends, closing the joints. Only the depth is stretched, up to 2.6 times at the
    // goal line.
    const corner = (x: number, z: number, turn: number) => {
      const [dx, dz] = toward([0, 0], heading + turn, 0.105);
      return [x + dx, 0, z + dz * lerp(2.6, 1, ease(0, 30, z))] as const;
    };
    return camera.face(
      corner(fromX, fromZ, -135),
      corner(toX, toZ, -45),
      corner(toX, toZ, 45),
      corner(fromX, fromZ, 135),
    );
  });
  return strips.join('');
}

export function paintPitch(pen: CanvasContext, night: boolean): void {
  const { width, height } = pen.canvas;
  const scale = pen.getTransform().a;
  pen.drawImage(turf(width, height, scale, night), 0, 0, width / scale, height / scale);
  // All lines are filled as one path. Filled separately, the overlapping strips would show as
  // brighter spots, because the paint is partly transparent.
  withSettings(pen, { globalAlpha: night ? 0.78 : 0.88 }, () =>
    fillOutline(pen, MARKINGS.map(chalk).join(''), '#f4fbf0'),
  );
}
