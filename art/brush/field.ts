/** One number for each pixel of a picture, row by row. */
export interface Field {
  width: number;
  height: number;
  values: Float32Array;
}

export function getAlpha({ width, height, data }: ImageData): Field {
  const values = new Float32Array(width * height);
  for (let at = 0; at < values.length; at++) values[at] = (data[4 * at + 3] ?? 0) / 255;
  return { width, height, values };
}

export const getValue = ({ width, height, values }: Field, x: number, y: number): number =>
  x < 0 || y < 0 || x >= width || y >= height ? 0 : (values[y * width + x] ?? 0);

/** Averages along the rows and exchanges rows and columns. Called twice, it blurs in both directions. */
function averagedAndSwapped(field: Field, radius: number): Field {
  const { width, height } = field;
  const values = new Float32Array(width * height);
  for (let y = 0; y < height; y++) {
    let sum = 0;
    for (let x = -radius; x < width; x++) {
      sum += getValue(field, x + radius, y) - getValue(field, x - radius - 1, y);
      if (x >= 0) values[x * height + y] = sum / (2 * radius + 1);
    }
  }
  return { width: height, height: width, values };
}

/**
 * Blurs with floating-point numbers. The canvas's own blur has only 256 levels, which would be visible as steps in the
 * lighting.
 */
export function blurField(field: Field, radius: number): Field {
  let result = field;
  for (let turn = 0; turn < 6; turn++) result = averagedAndSwapped(result, Math.max(1, Math.round(radius)));
  return result;
}

export const getSlope = (field: Field, x: number, y: number): [number, number] => [
  (getValue(field, x + 1, y) - getValue(field, x - 1, y)) / 2,
  (getValue(field, x, y + 1) - getValue(field, x, y - 1)) / 2,
];
