/*
 * Paints the pictures of the winter set on canvases. `sprites` puts every listed figure at its own
 * place on one sheet, `card` paints one of two scenes, and `thumb` lays a sprite over the night
 * scene. Sprites and the thumbnail are drawn at a multiple of their final size and then halved,
 * which smooths their edges.
 */
import { WINTER_PICTURES } from '../../src/themes/winter/pictures';
import { placed, type Layer } from '../brush/enamel';
import { halveSize, createCanvas } from '../brush/paper';
import { paintBlizzard, paintStillNight, SCENE } from './cards';
import { flake } from './flakes';
import { gift } from './gifts';
import { team } from './sleigh';

/** Each kind of sprite, with the width of the box that it is drawn in. */
const KINDS: Record<string, [(number: number) => Layer, number]> = {
  santa: [team, 600],
  gift: [gift, 100],
  flake: [flake, 100],
};

function sprite(name: string, width: number, height: number): HTMLCanvasElement {
  // The last character is the number passed to the figure and the rest is the key: `santa0`
  // becomes `team(0)`. A two-digit number would leave a digit in the key and end in the error
  // below.
  const kind = KINDS[name.slice(0, -1)];
  if (!kind) throw new Error(`No figure for the sprite "${name}"`);
  const [figure, across] = kind;
  const large = createCanvas(width, height, 4);
  placed(0, 0, width / across, figure(Number(name.at(-1))))(large);
  return halveSize(halveSize(large)).canvas;
}

export function sprites(width: number, height: number): HTMLCanvasElement {
  const pen = createCanvas(width, height);
  for (const [name, [x, y, across, down]] of Object.entries(WINTER_PICTURES.sprites))
    pen.drawImage(sprite(name, across, down), x, y);
  return pen.canvas;
}

export function card(weather: 'night' | 'storm', width: number): HTMLCanvasElement {
  const pen = createCanvas(SCENE.width, SCENE.height, width / SCENE.width);
  (weather === 'night' ? paintStillNight : paintBlizzard)(pen);
  return pen.canvas;
}

/** The picture for the gallery: the calm night with more sky, and the sleigh in it. */
export function thumb(width: number, height: number): HTMLCanvasElement {
  const pen = createCanvas(width, height, 2);
  const scale = width / SCENE.width;
  // Moves the scene down so that its lower edge meets the lower edge of the canvas; any extra
  // height appears above it.
  pen.transform(scale, 0, 0, scale, 0, height - SCENE.height * scale);
  paintStillNight(pen);
  pen.rotate(-0.1);
  pen.drawImage(sprite('santa0', 600, 180), 140, -50, 420, 126);
  return halveSize(pen).canvas;
}
