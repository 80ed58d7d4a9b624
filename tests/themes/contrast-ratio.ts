/** Measures the contrast between text colours and the background, whose pixels come from a screenshot. */
import { PNG } from 'pngjs';

export type Box = readonly [x: number, y: number, width: number, height: number];

export interface Patch {
  what: string;
  box: Box;
  /** The text's colours, each as red, green and blue from 0 to 255. */
  inks: number[][];
}

const LINEAR = Float32Array.from({ length: 256 }, (_, v) =>
  v <= 10 ? v / 3294.6 : ((v / 255 + 0.055) / 1.055) ** 2.4,
);

/**
 * Returns the relative luminance of the colour that starts at index `at`, plus the constant 0.05 of the contrast
 * formula.
 */
function getLuminance(bytes: ArrayLike<number>, at = 0): number {
  const [red, green, blue] = [bytes[at] ?? 0, bytes[at + 1] ?? 0, bytes[at + 2] ?? 0];
  return 0.2126 * (LINEAR[red] ?? 0) + 0.7152 * (LINEAR[green] ?? 0) + 0.0722 * (LINEAR[blue] ?? 0) + 0.05;
}

/** Returns the smallest rectangle of whole pixels that contains all boxes. */
export function getBoundingBox(boxes: readonly Box[]): { x: number; y: number; width: number; height: number } {
  const x = Math.floor(Math.min(...boxes.map(([left]) => left)));
  const y = Math.floor(Math.min(...boxes.map(([, top]) => top)));
  const right = Math.ceil(Math.max(...boxes.map(([left, , width]) => left + width)));
  const bottom = Math.ceil(Math.max(...boxes.map(([, top, , height]) => top + height)));
  return { x, y, width: right - x, height: bottom - y };
}

/**
 * Returns the lowest contrast of all patches. `shot` is a screenshot of their bounding box. The lightest and
 * the darkest hundredth of a patch's pixels are ignored.
 */
export function findLowestContrast(shot: Buffer, patches: readonly Patch[]): { what: string; ratio: number } {
  const picture = PNG.sync.read(shot, { checkCRC: false });
  const corner = getBoundingBox(patches.map(({ box }) => box));
  const ratios = patches.flatMap(({ what, box, inks }) => {
    const [left, top] = [Math.floor(box[0]) - corner.x, Math.floor(box[1]) - corner.y];
    const [width, height] = [Math.floor(box[2]), Math.floor(box[3])];
    const behind = new Float32Array(width * height);
    for (let y = 0; y < height; y++)
      for (let x = 0; x < width; x++)
        behind[y * width + x] = getLuminance(picture.data, 4 * ((top + y) * picture.width + left + x));
    const sorted = behind.toSorted();
    const [dark = 0, light = 0] = [0.01, 0.99].map((share) => sorted[Math.floor(sorted.length * share)]);
    return inks.map((ink) => ({
      what: `«${what}» in rgb(${ink.join()})`,
      ratio: Math.max(getLuminance(ink) / light, dark / getLuminance(ink)),
    }));
  });
  return ratios.reduce((low, next) => (next.ratio < low.ratio ? next : low));
}
