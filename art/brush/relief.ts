import { clamp } from './colour';
import { getAlpha, getSlope, blurField, type Field } from './field';

/** Half the average thickness of a shape: its area divided by the length of its edge. */
function thicknessOf(mask: Field): number {
  let area = 0;
  let edge = 0;
  for (let y = 0; y < mask.height; y++) {
    for (let x = 0; x < mask.width; x++) {
      area += mask.values[y * mask.width + x] ?? 0;
      edge += Math.hypot(...getSlope(mask, x, y));
    }
  }
  return area / Math.max(1, edge);
}

/**
 * Makes a flat shape look raised and lit from the upper left. Changes `image` in place. `swell` runs from 0.2 (a plate
 * with a rounded edge) to 1 (a cushion), `gloss` from 0 (matt) to 1 (glossy).
 */
export function raiseShape(image: ImageData, swell: number, gloss: number): void {
  const mask = getAlpha(image);
  const radius = Math.max(1, thicknessOf(mask) * swell * 0.8);
  const [body, rim] = [blurField(mask, radius), blurField(mask, radius / 3.5)];
  const { data, width } = image;
  mask.values.forEach((alpha, at) => {
    if (!alpha) return;
    const [x, y] = [at % width, Math.floor(at / width)];
    const [bodyX, bodyY] = getSlope(body, x, y);
    const [rimX, rimY] = getSlope(rim, x, y);
    const tiltX = -radius * (2.3 * bodyX + 0.55 * rimX);
    const tiltY = -radius * (2.3 * bodyY + 0.55 * rimY);
    const length = Math.hypot(tiltX, tiltY, 1);
    const facing = (toX: number, toY: number, toZ: number): number => clamp((tiltX * toX + tiltY * toY + toZ) / length);
    const light = facing(-0.42, -0.62, 0.66) - 0.66;
    const shine = gloss * 0.62 * facing(-0.37, -0.5, 0.783) ** 46;
    const bounce = 0.3 * facing(0.55, 0.8, 0.24) ** 6;
    for (let channel = 0; channel < 3; channel++) {
      const base = (data[4 * at + channel] ?? 0) / 255;
      // In shade a colour first gets more saturated and then darker; simply darkening it would look dirty.
      const lit = light < 0 ? base ** (1 - 0.85 * light) * (1 + 0.42 * light) : base + (1 - base) * light * 0.55;
      data[4 * at + channel] = 255 * (lit + (1 - lit) * shine + bounce * base * 0.5);
    }
  });
}
