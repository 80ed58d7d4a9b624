/**
 * Draws the clouds. Each cloud has a canvas of its own, which is painted again when the clouds' colour changes, so that
 * no canvases of earlier colours fill the memory.
 */
import { clamp } from '../../../foundation/helpers';
import { mixColours, type Rgb } from '../../scene/colours';
import { createSeededRandom } from '../../scene/seeded-random';
import { fillGlow, type CanvasContext, drawAt, type ColourStop } from '../../stage/canvas';
import { createSurface, type Surface } from '../../stage/surfaces';
import type { CityFrame, CityScene } from '../scene';
import { getNightDarkness } from '../sky';
import type { CityLife } from './world';

const [WIDTH, HEIGHT] = [360, 140];

/**
 * Blends twice: first by the darkness of the weather, once for day and once for night, and then
 * between those two results by the darkness of the night.
 */
export function getCloudColour({ alt, weather: { dark } }: CityScene): Rgb {
  return mixColours(
    mixColours('#E9ECF0', '#9AA2AE', dark),
    mixColours('#3B4250', '#1E232C', dark),
    getNightDarkness(alt),
  );
}

/**
 * The seed alone fixes the places and sizes of the puffs, so a cloud that is painted again in
 * another colour keeps its shape.
 */
function paintPuffs(pen: CanvasContext, seed: number, colour: string): void {
  const random = createSeededRandom(seed);
  const stops: ColourStop[] = [
    [0, colour, 0.8],
    [0.35, colour, 0.6],
    [0.7, colour, 0.2],
    [1, colour, 0],
  ];
  for (let puff = 0; puff < 12; puff++) {
    const [x, y] = [40 + 280 * random(), 86.8 - 40 * random()];
    // The sine makes the puffs large in the middle and small at the ends: the radius is at most 56
    // at x = 180, but only about 34 at x = 40.
    const radius = 22 + 34 * random() * Math.sin((Math.PI * x) / WIDTH);
    // Flat puffs with soft edges, because round and dense ones look like soap bubbles.
    drawAt(pen, x, y, 0, () => fillGlow(pen, 0, 0, 0, radius, stops), 1.3, 0.8);
  }
}

export function createClouds() {
  const pictures: { surface: Surface; colour: string }[] = [];

  function pictureOf(index: number, colour: string): HTMLCanvasElement {
    const picture = (pictures[index] ??= { surface: createSurface(WIDTH, HEIGHT), colour: '' });
    if (picture.colour !== colour) {
      picture.colour = colour;
      // The puffs are translucent, so without clearing, the earlier colour would show through.
      picture.surface.clear();
      paintPuffs(picture.surface.ctx, (index + 1) * 31, colour);
    }
    return picture.surface.canvas;
  }

  return function drawClouds({ pen, scene, cur }: CityFrame, clouds: CityLife['clouds']): void {
    if (cur.cloud <= 0.05) return;
    // Rounding keeps the string the same while the light changes by less than a whole colour step,
    // which spares repainting every cloud in each frame.
    const colour = getCloudColour(scene).map(Math.round).join(', ');
    for (const [index, { x, y, scale }] of clouds.entries()) {
      // Neighbouring clouds differ in density: at full cloud the opacities are 0.55, 0.775 and
      // 0.95, the last one capped.
      pen.globalAlpha = clamp(cur.cloud * (0.55 + 0.225 * (index % 3)), 0, 0.95);
      // A cloud's `y` is a share of the horizon's height. With a horizon of 360, a `y` of 0.2 and
      // a scale of 1, the picture begins at 72 - 42 = 30.
      pen.drawImage(
        pictureOf(index, colour),
        x,
        y * scene.horizon - 0.3 * HEIGHT * scale,
        WIDTH * scale,
        HEIGHT * scale,
      );
    }
    pen.globalAlpha = 1;
  };
}
