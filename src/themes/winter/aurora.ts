/** The northern lights: three swaying curtains of light, bright at the lower edge and fading upwards in rays. */
import {
  createPicture,
  drawAsLight,
  fillDownwardGradient,
  type CanvasContext,
  type CanvasPicture,
} from '../stage/canvas';

const CURTAINS = [
  { rgb: '92, 240, 170', weight: 0.9 },
  { rgb: '120, 200, 255', weight: 0.6 },
  { rgb: '190, 120, 255', weight: 0.7 },
];

/** How many vertical rays, at most, form one curtain of light across the window. */
const RAYS = 240;
const FOLDS = 24;
const BRIGHTEST = 0.42;

const rays = new Map<string, CanvasPicture>();

function rayOf(rgb: string): CanvasPicture {
  const ray =
    rays.get(rgb) ??
    createPicture(1, 128, (pen) =>
      fillDownwardGradient(pen, 1, 128, [
        [0, rgb, 0],
        [0.45, rgb, 0.3],
        [0.74, rgb, 1],
        [0.86, rgb, 0.3],
        [1, rgb, 0],
      ]),
    );
  rays.set(rgb, ray);
  return ray;
}

export function drawAurora(
  pen: CanvasContext,
  width: number,
  height: number,
  light: boolean,
  k: number,
  seconds: number,
): void {
  drawAsLight(pen, light, () => {
    // The rays are placed on whole pixels of the canvas, because otherwise gaps between them would be visible.
    const ratio = pen.getTransform().a;
    const breadth = Math.ceil((ratio * width) / RAYS) / ratio;
    for (const [at, { rgb, weight }] of CURTAINS.entries()) {
      const base = height * (0.18 + 0.08 * at);
      const sway = 18 + 6 * at;
      const phase = seconds * (0.18 + 0.05 * at) + 2 * at;
      for (let x = 0; x < width; x += breadth) {
        const fold = (FOLDS * x) / width;
        const wave = sway * Math.sin(0.55 * fold + phase);
        const hem = base + 14 + wave + 0.6 * sway * Math.sin(0.21 * fold + 1.7 * phase);
        const top = base - 70 - 10 * at + 0.8 * wave;
        const shimmer = 0.7 + 0.2 * Math.sin(1.7 * fold - 3 * phase) + 0.1 * Math.sin(7.3 * fold + 5 * phase);
        pen.globalAlpha = BRIGHTEST * k * weight * shimmer;
        pen.drawImage(rayOf(rgb), x, top, breadth, hem - top);
      }
    }
  });
}
