// A picture in linear light. Each pixel has four numbers: red, green and blue multiplied by a weight, and that weight.
import { COLOUR, DISTANCE, type Film, SHARP, SOLID, STRIDE } from './film';
import { clamp } from './noise';
import { CHANNELS, type Light, LIGHTS, WEATHER } from './weather';

export class Plate {
  readonly data: Float32Array;

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.data = new Float32Array(width * height * 4);
  }

  /** Reads the four numbers at a place that may lie between pixels. */
  read(x: number, y: number, into: Float64Array): void {
    const { width, height, data } = this;
    const left = Math.floor((x = clamp(x - 0.5, 0, width - 1.001)));
    const top = Math.floor((y = clamp(y - 0.5, 0, height - 1.001)));
    const u = x - left;
    const v = y - top;
    for (let k = 0, a = (top * width + left) * 4, b = a + width * 4; k < 4; k++, a++, b++)
      into[k] = (data[a] * (1 - u) + data[a + 4] * u) * (1 - v) + (data[b] * (1 - u) + data[b + 4] * u) * v;
  }

  /** Returns the picture blurred along one direction. The radius may differ from pixel to pixel. */
  blurred(dx: 0 | 1, dy: 0 | 1, radiusAt: (pixel: number) => number): Plate {
    const { width, height, data } = this;
    const result = new Plate(width, height);
    for (let pixel = 0; pixel < width * height; pixel++) {
      const radius = radiusAt(pixel);
      const stride = Math.max(1, Math.floor(radius / 14));
      const x = pixel % width;
      const y = (pixel - x) / width;
      let total = 0;
      for (let step = -Math.floor(radius); step <= radius; step += stride) {
        const other = clamp(y + step * dy, 0, height - 1) * width + clamp(x + step * dx, 0, width - 1);
        const weight = (1 - (step / (radius + 1)) ** 2) ** 3;
        total += weight;
        for (let k = 0; k < 4; k++) result.data[pixel * 4 + k] += data[other * 4 + k] * weight;
      }
      for (let k = 0; k < 4; k++) result.data[pixel * 4 + k] /= total;
    }
    return result;
  }
}

/** The solid things of a rendered view in one light, seen through haze. */
export function solidsOf({ width, height, layers, soft }: Film, light: Light): Plate {
  const plate = new Plate(width, height);
  const first = LIGHTS.indexOf(light) * 3;
  const { haze, sight } = WEATHER[light];
  for (let pixel = 0; pixel < width * height; pixel++) {
    const at = pixel * STRIDE;
    const share = (plate.data[pixel * 4 + 3] = layers[at + SOLID]);
    if (share === 0) continue;
    const clear = Math.exp(-((layers[at + DISTANCE] / sight) ** 1.4));
    for (let c = 0; c < 3; c++) {
      const own = layers[at + SHARP + first + c] + layers[at + COLOUR + c] * soft[pixel * CHANNELS + first + c];
      plate.data[pixel * 4 + c] = (own * clear + haze[c] * (1 - clear)) * share;
    }
  }
  return plate;
}
