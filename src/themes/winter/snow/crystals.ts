/** The pictures of large snowflakes: a blurred one, and drawn crystals for as long as the sprite sheet isn't loaded. */
import {
  createFadingStops,
  fillGlow,
  addLine,
  createPicture,
  drawAt,
  rgba,
  WHITE,
  type CanvasContext,
  type CanvasPicture,
} from '../../stage/canvas';
import { FULL_TURN } from '../../stage/random';

const RADIUS = 26;
const SIDE = 65;
const STROKE = 0.07 * RADIUS;

/**
 * Adds two twigs, at 60° to each side, to an arm of the crystal that points up. `at` is their place on the arm and
 * `length` their length, both as shares of the arm's length.
 */
function twigs(pen: CanvasContext, at: number, length: number): void {
  const [across, along] = [0.866 * length * RADIUS, 0.5 * length * RADIUS];
  addLine(pen, -across, -at * RADIUS - along, 0, -at * RADIUS, across, -at * RADIUS - along);
}

/** Adds one side of the hexagon in the crystal's middle. The six arms together draw the whole hexagon. */
function heart(pen: CanvasContext): void {
  addLine(pen, 0, -0.32 * RADIUS, 0.277 * RADIUS, -0.16 * RADIUS);
}

const ARMS = {
  dendrite(pen: CanvasContext): void {
    twigs(pen, 0.48, 0.29);
    twigs(pen, 0.68, 0.22);
    twigs(pen, 0.88, 0.15);
    twigs(pen, 0.98, 0.06);
  },
  fern(pen: CanvasContext): void {
    pen.stroke();
    pen.beginPath();
    pen.lineWidth *= 0.7;
    for (let pair = 0; pair < 7; pair++) twigs(pen, 0.29 + 0.11 * pair, 0.21 - 0.028 * pair);
  },
  plate(pen: CanvasContext): void {
    heart(pen);
    twigs(pen, 0.66, -0.2);
    pen.moveTo(0.09 * RADIUS, -0.88 * RADIUS);
    pen.arc(0, -0.88 * RADIUS, 0.09 * RADIUS, 0, FULL_TURN);
  },
  star: (pen: CanvasContext): void => twigs(pen, 0.5, 0.3),
  sector(pen: CanvasContext): void {
    heart(pen);
    addLine(pen, ...[0, -0.25, 0.2, -0.72, 0, -1, -0.2, -0.72, 0, -0.25].map((share) => share * RADIUS));
    for (const at of [0.5, 0.63, 0.76]) twigs(pen, at, 0.11);
  },
};

function crystal(kind: keyof typeof ARMS, light: boolean): CanvasPicture {
  return createPicture(SIDE, SIDE, (pen) => {
    const arm = (): void => {
      pen.beginPath();
      addLine(pen, 0, 0, 0, -RADIUS);
      ARMS[kind](pen);
      pen.stroke();
    };
    const arms = (style: Partial<CanvasContext>): void => {
      Object.assign(pen, { lineCap: 'round', lineJoin: 'round' }, style);
      for (let sixth = 0; sixth < 6; sixth++) drawAt(pen, SIDE / 2, SIDE / 2, (sixth * FULL_TURN) / 6, arm);
    };
    arms({
      lineWidth: 2.6 * STROKE,
      strokeStyle: rgba(light ? '90, 150, 215' : '170, 215, 255', 0.55),
      shadowBlur: 0.25 * RADIUS,
      shadowColor: light ? rgba('60, 120, 200', 0.5) : rgba('160, 210, 255', 0.9),
    });
    arms({ lineWidth: STROKE, strokeStyle: light ? '#F4FAFF' : '#FFFFFF', shadowBlur: 0 });
    fillGlow(pen, SIDE / 2, SIDE / 2, 0, 0.22 * RADIUS, createFadingStops(WHITE, 0.95));
  });
}

export function createCrystals(light: boolean): CanvasPicture[] {
  const kinds = ['dendrite', 'fern', 'plate', 'star', 'sector', 'dendrite', 'fern', 'plate'] as const;
  return kinds.map((kind) => crystal(kind, light));
}

/**
 * Returns the picture of a blurred flake. In light mode the flake is blue, because a white one would hide the dark
 * digits over which it drifts.
 */
export function createSoftFlake(light: boolean): CanvasPicture {
  const snow = light ? '162, 200, 240' : WHITE;
  return createPicture(40, 40, (pen) =>
    fillGlow(pen, 20, 20, 0, 20, [
      [0, light ? '206, 226, 248' : WHITE, 1],
      [0.45, snow, 0.85],
      [1, snow, 0],
    ]),
  );
}
