/** Draws a narrow courtyard from inside: three yellow walls, an arch to the street, and a small piece of sky. */
import { clamp } from '../../../foundation/helpers';
import { createDownwardGradient, parseHexColour, lerp, mixColours, formatColour, type Rgb } from '../../scene/colours';
import { createSeededRandom } from '../../scene/seeded-random';
import { type CanvasContext, drawAt } from '../../stage/canvas';
import type { Random } from '../../stage/random';
import type { DrawnView, DrawnCityInput } from '../drawn-city';
import { drawGraffiti } from './graffiti';
import { getDaylight, drawGlow, LAMPLIGHT, isLampTime } from './light';
import { fillPath, strokePath } from './paint';
import { createRectanglePath, createEllipsePath } from './shapes';
import { getSideWallPoint, type Side, type YardWalls, getYardWalls } from './yard-walls';

/**
 * The odd number of columns puts the middle one, with index 2, exactly at the centre of the back
 * wall, where the arch is.
 */
const [COLUMNS, FLOORS] = [5, 6];
/** The height of the walls in storeys, including the base. */
const STOREYS = 6.6;
const WINDOW_LIGHT = parseHexColour('#ffce82');
/**
 * Each puddle is its centre as fractions of the window's width and height, and its horizontal
 * radius as a fraction of the width. The centre must be lower than the ground line at 0.8, because
 * the distance between them limits the puddle's vertical radius.
 */
const PUDDLES = [
  [0.38, 0.86, 0.13],
  [0.66, 0.93, 0.18],
  [0.5, 0.82, 0.07],
] as const;

/** The outlines of a cat's body, head and ears, before they are scaled to the cat's size. */
const CAT = [
  createEllipsePath(0, -0.45, 0.38, 0.48),
  createEllipsePath(0, -1.02, 0.24),
  'M-.2 -1.15L-.15 -1.42L-.02 -1.2ZM.2 -1.15L.15 -1.42L.02 -1.2Z',
];
/**
 * The origin is where the cat sits, and y runs downwards, so the tail ends half a unit below the
 * sill.
 */
const CAT_TAIL = 'M.3 -.1Q.9 0 .75 .5';
const SHIP = 'M-7.5 3H7.5L5.2 6.5H-5.2ZM-.7 -9H.7V3H-.7ZM.6 -8L6.5 2H.6ZM-1.2 -6.4L-6.6 2H-1.2Z';

/**
 * What the steps of one drawing share. `plaster` is the base from which they mix most of their
 * colours, so that the whole yard changes with the light.
 */
interface Painting {
  pen: CanvasContext;
  setting: DrawnCityInput;
  yard: YardWalls;
  /** The colour of the walls at this hour and in this weather. */
  plaster: Rgb;
  /**
   * Each call advances the sequence, so the order of the steps decides which windows are lit. A
   * new call in an early step changes all later results.
   */
  random: Random;
  /** The size of the grid cell that each window of the back wall takes, in pixels. */
  cell: { wide: number; tall: number };
}

/** Returns the colour of the walls: yellow by day, brown at night, and greyer under dark clouds. */
function plasterOf(setting: DrawnCityInput): Rgb {
  const day = getDaylight(setting);
  const { cloud, dark } = setting.weather;
  // The inner mixes are the wall in clear and in cloudy weather. The limit of 0.6 keeps at least
  // 40% of the clear colour: a cloud of 0.9 with a darkness of 0.5 gives 0.45, but 1 and 1 give
  // only 0.6.
  return mixColours(
    mixColours('#3a3428', '#D8B266', 0.25 + 0.75 * day),
    mixColours('#585a5e', '#A9A9A6', day),
    clamp(cloud * dark, 0, 0.6),
  );
}

/**
 * Paints from back to front: the sky fills the whole window first, and the walls then cover all
 * but its upper part. The side walls extend 1 pixel behind the back wall, so that no sky shows
 * through at the corners.
 */
function walls({ pen, setting: { sky }, yard, plaster, random }: Painting): void {
  const { width, height, top, ground, bl, br } = yard;
  fillPath(
    pen,
    createDownwardGradient(pen, 0, top, [0, formatColour(sky[1])], [1, formatColour(sky[2])]),
    createRectanglePath(0, width, 0, height),
  );
  fillPath(
    pen,
    formatColour(mixColours(plaster, '#000000', 0.32)),
    `M0 -2L${bl + 1} ${top}V${ground}L0 ${height + 2}Z`,
  );
  fillPath(
    pen,
    formatColour(mixColours(plaster, '#000000', 0.18)),
    `M${width} -2L${br - 1} ${top}V${ground}L${width} ${height + 2}Z`,
  );
  fillPath(pen, formatColour(plaster), createRectanglePath(bl, br, top, ground + 1));
  // The clip keeps stains near the edge of the back wall from spilling onto the side walls and the
  // sky. It must be removed again before the next step draws.
  pen.save();
  pen.clip(new Path2D(createRectanglePath(bl, br, top, ground)));
  // Takes five random numbers per stain, at any hour, so the stains stay the same whether or not
  // the lamps are on.
  for (let stain = 0; stain < 26; stain++) {
    const [x, y, radius] = [lerp(bl, br, random()), lerp(top, ground, random()), 6 + 22 * random()];
    pen.fillStyle = random() < 0.5 ? 'rgba(0, 0, 0, 0.07)' : 'rgba(255, 255, 255, 0.05)';
    pen.beginPath();
    pen.ellipse(x, y, radius, 0.6 * radius, 3 * random(), 0, 2 * Math.PI);
    pen.fill();
  }
  pen.restore();
}

function asphalt({ pen, setting: { sky }, yard: { width, height, ground, bl, br }, plaster }: Painting): void {
  const shade = createDownwardGradient(
    pen,
    ground,
    height,
    [0, formatColour(mixColours(plaster, '#202226', 0.75))],
    [1, formatColour(mixColours(plaster, '#0d0e10', 0.85))],
  );
  fillPath(pen, shade, `M-1 ${height}L${bl - 1} ${ground}H${br + 1}L${width + 1} ${height}Z`);
  for (const [across, down, size] of PUDDLES) {
    const y = down * height;
    // The sky's colours are in the reverse order of the real sky, because a reflection is upside
    // down.
    const mirror = createDownwardGradient(
      pen,
      y - 10,
      y + 10,
      [0, formatColour(sky[2], 0.55)],
      [1, formatColour(sky[1], 0.35)],
    );
    // The vertical radius is limited so that a puddle doesn't climb up the back wall. In a window
    // of 1920 × 800, the smallest puddle would get 21.5 pixels, but its centre is only 16 below
    // the ground line.
    fillPath(
      pen,
      mirror,
      createEllipsePath(across * width, y, size * width, Math.min(0.16 * size * width, y - ground)),
    );
  }
}

/**
 * Returns the colour of one window pane. A random number is only taken at lamp time, because `&&`
 * stops before it otherwise. `least` is the opacity of a lit pane before the lamps add up to 0.4:
 * with 0.55 and `lit` at 1 it is 0.95.
 */
function glass({ setting: { lit }, plaster, random }: Painting, chance: number, least: number): string {
  return isLampTime(lit) && random() < chance
    ? formatColour(WINDOW_LIGHT, least + 0.4 * lit)
    : formatColour(mixColours(plaster, '#0a0c12', 0.8));
}

/**
 * Returns a window centred in its grid cell: the margins are 0.28 on both sides of a width of
 * 0.44, and 0.22 above and below a height of 0.56. The cat uses it too, to find its sill.
 */
function backWindow({ yard, cell }: Painting, column: number, floor: number) {
  return {
    x: yard.bl + (column + 0.28) * cell.wide,
    y: yard.top + (floor + 0.22) * cell.tall,
    w: 0.44 * cell.wide,
    h: 0.56 * cell.tall,
  };
}

function backWindows(painting: Painting): void {
  const { pen, plaster } = painting;
  const frame = formatColour(mixColours(plaster, '#ffffff', 0.35));
  for (let floor = 0; floor < FLOORS; floor++) {
    for (let column = 0; column < COLUMNS; column++) {
      // There is no window where the arch is.
      if (floor === FLOORS - 1 && column === 2) continue;
      const { x, y, w, h } = backWindow(painting, column, floor);
      fillPath(pen, glass(painting, 0.45, 0.55), createRectanglePath(x, x + w, y, y + h));
      strokePath(
        pen,
        frame,
        1.5,
        `${createRectanglePath(x, x + w, y, y + h)}M${x + w / 2} ${y}v${h}M${x} ${y + 0.35 * h}h${w}`,
      );
    }
  }
}

/**
 * The arch reaches 1.1 cells above the ground, which is half way up the lowest floor of windows.
 * This is why the middle window there is left out.
 */
function archway({ pen, setting: { lit }, yard: { vx, ground }, plaster, cell }: Painting): void {
  const crown = ground - 1.1 * cell.tall;
  const half = 0.42 * cell.wide;
  // On a wide screen a half circle would reach below the ground, so the arch is flatter there.
  const rise = Math.min(half, 0.7 * cell.tall);
  fillPath(
    pen,
    formatColour(mixColours(plaster, '#050608', 0.9)),
    `M${vx - half} ${ground}V${crown + rise}a${half} ${rise} 0 0 1 ${2 * half} 0V${ground}Z`,
  );
  const street = parseHexColour('#ffd696');
  const light = createDownwardGradient(
    pen,
    crown,
    ground,
    [0, formatColour(street, 0.1 + 0.25 * lit)],
    [1, formatColour(street, 0)],
  );
  // The light is narrower than the arch and begins below its crown, so that its square corners
  // stay inside the curve.
  fillPath(pen, light, createRectanglePath(vx - 0.6 * half, vx + 0.6 * half, crown + 0.6 * rise, ground));
}

/**
 * Each window is a quadrilateral that narrows towards the back wall: its far edge begins lower and
 * ends higher than the near one. Both its width and its height shrink with `u`, the width by a
 * factor from 1.04 at 0.18 to 0.71 at 0.74.
 */
function sideWindows(painting: Painting, side: Side): void {
  for (const u of [0.18, 0.48, 0.74]) {
    const { x, head, tall, wide, inward } = getSideWallPoint(painting.yard, side, u);
    const w = wide * 0.16 * (1.15 - 0.6 * u);
    for (let floor = 0; floor < FLOORS; floor++) {
      const top = head + tall * (floor / STOREYS + 0.04);
      const bottom = top + (0.55 * tall) / STOREYS;
      const outline = `M${x} ${top}L${x + inward * 0.56 * w} ${top + 0.12 * w}V${bottom - 0.08 * w}L${x} ${bottom}Z`;
      fillPath(painting.pen, glass(painting, 0.4, 0.5), outline);
    }
  }
}

function pipesAndLamp({ pen, setting: { lit }, yard, plaster }: Painting): void {
  const { width, height, vx, top, ground, bl, br } = yard;
  const pipe = formatColour(mixColours(plaster, '#3b3f45', 0.7));
  strokePath(pen, pipe, 3, `M${bl + 4} ${top}V${ground}M${br - 4} ${top}V${ground}`);
  strokePath(pen, pipe, 5, `M${0.08 * width} ${0.07 * height}V${0.93 * height}`);
  // The middle of the cable is at 0.25 × 40 + 0.5 × 62 + 0.25 × 34 = 49.5 pixels below the wall's
  // top, so the lamp's wire begins at 50. Change these numbers together.
  strokePath(
    pen,
    'rgba(10, 10, 12, 0.7)',
    1,
    `M${bl} ${top + 40}Q${vx} ${top + 62} ${br} ${top + 34}M${vx + 8} ${top + 50}v12`,
  );
  if (isLampTime(lit)) drawGlow(pen, vx + 8, top + 65, 60, LAMPLIGHT, 0.45 * lit);
  fillPath(pen, isLampTime(lit) ? '#FFE3A8' : '#2a2a2a', createEllipsePath(vx + 8, top + 65, 3.4));
}

function scaledAt(pen: CanvasContext, x: number, y: number, scale: number, work: () => void): void {
  drawAt(pen, x, y, 0, work, scale, scale);
}

function cat(painting: Painting): void {
  const { pen, plaster } = painting;
  const { x, y, w, h } = backWindow(painting, 1, 3);
  const fur = formatColour(mixColours(plaster, '#0b0b0d', 0.92));
  // The cat is half as wide as the window by scale, but never drawn at a scale below 10 pixels, so
  // that it stays recognisable in a small window.
  scaledAt(pen, x + 0.6 * w, y + h + 2, Math.max(10, 0.5 * w), () => {
    for (const part of CAT) fillPath(pen, fur, part);
    pen.lineCap = 'round';
    strokePath(pen, fur, 0.1, CAT_TAIL);
  });
}

function shipStencil({ pen, setting, yard: { vx, ground }, cell }: Painting): void {
  const white = formatColour([255, 255, 255], 0.35 + 0.2 * getDaylight(setting));
  // The ship is 0.3 cells wide and begins 0.57 cells right of the centre, clear of the arch, which
  // ends at 0.42.
  scaledAt(pen, vx + 0.72 * cell.wide, ground - 0.5 * cell.tall, 0.02 * cell.wide, () => fillPath(pen, white, SHIP));
}

/**
 * Later steps paint over earlier ones, so the walls come first and the cat sits in front of its
 * window. The fixed seed gives the same stains on every call. The returned horizon is the top of
 * the back wall, and `yard` passes on the measures of the walls.
 */
export function drawYard(pen: CanvasContext, setting: DrawnCityInput): DrawnView {
  const yard = getYardWalls(setting);
  const cell = { wide: (yard.br - yard.bl) / COLUMNS, tall: (yard.ground - yard.top) / STOREYS };
  const painting: Painting = { pen, setting, yard, plaster: plasterOf(setting), random: createSeededRandom(21), cell };
  for (const paint of [walls, asphalt, backWindows, archway]) paint(painting);
  sideWindows(painting, 'left');
  sideWindows(painting, 'right');
  pipesAndLamp(painting);
  if (setting.graffiti) drawGraffiti(pen, yard, setting.lit);
  cat(painting);
  if (setting.graffiti) shipStencil(painting);
  return { horizon: yard.top, k: 1, x0: 0, yard };
}
