/**
 * Draws the sleigh with two reindeer as simple shapes, which are shown until the sprite sheet is loaded. The sleigh
 * faces right.
 */
import {
  createPath,
  createPicture,
  drawAt,
  addColourStops,
  type CanvasContext,
  type CanvasPicture,
} from '../../stage/canvas';
import { FULL_TURN } from '../../stage/random';
import { SLEIGH_HEIGHT } from './flight';

export const DRAWN_WIDTH = 340;

const [RED, GOLD, FUR, BROWN, DARK] = ['#D9303F', '#F6C744', '#FFFFFF', '#8F5C36', '#2E1D14'];

function shape(pen: CanvasContext, fill: string | CanvasGradient, path: string): void {
  pen.fillStyle = fill;
  pen.fill(createPath(path));
}

/**
 * Sets only the colour and the width. Line ends and joins are whatever the pen has at that moment;
 * `createGallopFrames` makes them round for the whole picture.
 */
function stroke(pen: CanvasContext, colour: string, width: number, path: string): void {
  pen.strokeStyle = colour;
  pen.lineWidth = width;
  pen.stroke(createPath(path));
}

/**
 * `across` and `down` are radii, not diameters. Without `down` the result is a circle.
 */
function oval(
  pen: CanvasContext,
  fill: string | CanvasGradient,
  x: number,
  y: number,
  across: number,
  down = across,
): void {
  pen.fillStyle = fill;
  pen.beginPath();
  pen.ellipse(x, y, across, down, 0, 0, FULL_TURN);
  pen.fill();
}

/**
 * `top` and `bottom` are in the pen's current coordinates, so they have to match the shape that is
 * filled. `from` and `to` are bare RGB triples, not complete CSS colours.
 */
function darkening(pen: CanvasContext, top: number, bottom: number, from: string, to: string): CanvasGradient {
  return addColourStops(pen.createLinearGradient(0, top, 0, bottom), [
    [0, from, 1],
    [1, to, 1],
  ]);
}

/** Draws a gift whose middle is at the origin of `pen`. `box` and `ribbon` are colours. */
export function drawSimpleGift(pen: CanvasContext, size: number, box: string, ribbon: string): void {
  // From here on one unit is the side of the box, and line widths scale too: with a size of 10 the
  // ribbon is 1.8 wide. The scale isn't undone here, so callers run this inside `drawAt`.
  pen.scale(size, size);
  shape(pen, box, 'M-.5-.5h1v1h-1z');
  shape(pen, 'rgba(0, 0, 0, 0.18)', 'M.1-.5h.4v1h-.4z');
  stroke(pen, ribbon, 0.18, 'M0-.5v1M-.5 0h1');
  for (const side of [-1, 1]) drawAt(pen, 0.2 * side, -0.62, 0.5 * side, () => oval(pen, ribbon, 0, 0, 0.22, 0.13));
}

/**
 * The sign of `x` tells front legs from hind legs. The lower part is drawn inside the turned upper
 * part, so the two angles add up: in a front leg they cancel and the shin keeps its direction,
 * while a hind shin turns by 0.27 * `swing`.
 */
function leg(pen: CanvasContext, x: number, phase: number): void {
  const front = x > 0;
  const swing = Math.sin(phase);
  const slant = front ? 2 : -2;
  drawAt(pen, x, 6, (front ? -0.81 : 0.81) * swing, () => {
    stroke(pen, '#74492A', 4.4, 'M0 0v13');
    drawAt(pen, 0, 13, (front ? 0.81 : -0.54) * swing, () => {
      stroke(pen, '#74492A', 3, `M0 0l${slant} 10`);
      oval(pen, DARK, slant, 11, 2.2, 1.8);
    });
  });
}

function reindeer(pen: CanvasContext, phase: number): void {
  pen.translate(0, 1.6 * Math.sin(2 * phase));
  // The legs come first so that the body covers their upper ends. The hind legs' extra half turn
  // cancels the opposite sign in `leg`, so front and hind thighs swing the same way; the 0.5 keeps
  // the two legs of a pair apart.
  leg(pen, 18, phase);
  leg(pen, 12, phase + 0.5);
  leg(pen, -20, phase + Math.PI);
  leg(pen, -26, phase + Math.PI + 0.5);
  oval(pen, FUR, -33, -6, 5, 3.4);
  stroke(pen, BROWN, 11, 'M19-3 29-20');
  oval(pen, darkening(pen, -12, 12, '165, 110, 66', '112, 70, 40'), -3, 0, 30, 12);
  oval(pen, '#E4CBA8', -3, 8, 17, 3.6);
  stroke(pen, RED, 3, 'M12-10q3 10 0 20');
  oval(pen, GOLD, 12, 12.5, 2.6);
  stroke(pen, '#EAD9B8', 2, 'M30-27q-5-10-1-21M27-36l-7-5M28-42l6-6M34-27q2-9 9-16M37-35l-2-8M40-39l7-1');
  shape(pen, '#74492A', 'M28-25q-9-1-10-6 8-1 11 3z');
  oval(pen, BROWN, 33, -22, 9, 6.4);
  oval(pen, '#74492A', 41, -20, 5.6, 4);
  oval(pen, DARK, 46, -21, 2.2);
  oval(pen, DARK, 35, -24, 1.2);
}

/**
 * `beat` runs from -1 to 1 and moves the arm and the tip of the cap. The cap and its bobble use
 * the same expression for their height, so change both together or the bobble comes off.
 */
function santa(pen: CanvasContext, beat: number): void {
  oval(pen, RED, 62, 6, 18, 21);
  stroke(pen, DARK, 4, 'M47 11h30');
  stroke(pen, GOLD, 1.4, 'M67 8h6v6h-6z');
  drawAt(pen, 68, -3, -0.5 + 0.08 * beat, () => {
    stroke(pen, '#BE2433', 8, 'M0 0 15 17');
    oval(pen, FUR, 16, 18, 4.6);
    oval(pen, DARK, 20, 22, 3.8);
  });
  oval(pen, '#F7CBA8', 66, -22, 9);
  shape(pen, FUR, 'M57-23q5 7 18 4 3 12-5 17-14-4-13-21z');
  oval(pen, FUR, 73, -18.5, 4.4, 2);
  oval(pen, '#F08C84', 75, -22, 2.2);
  oval(pen, DARK, 70.5, -24.5, 1);
  shape(pen, RED, `M75-29Q66-49 46 ${-37 + 2 * beat}L57-28z`);
  oval(pen, FUR, 45, -37 + 2 * beat, 3.6);
  stroke(pen, FUR, 4.4, 'M57-27 75-29.5');
}

/**
 * Painted from back to front: the gifts, the brown oval, Santa, and then the body, which hides the
 * lower parts of what sits in it.
 */
function sleigh(pen: CanvasContext, beat: number): void {
  drawAt(pen, 16, -19, -0.3, () => drawSimpleGift(pen, 11, '#E8434F', GOLD));
  drawAt(pen, 27, -24, 0, () => drawSimpleGift(pen, 12, '#3FB27F', FUR));
  drawAt(pen, 38, -18, 0.3, () => drawSimpleGift(pen, 10, '#4C8DF6', GOLD));
  oval(pen, '#8A6238', 27, 2, 21, 20);
  santa(pen, beat);
  const body = darkening(pen, 0, 44, '226, 52, 68', '140, 20, 36');
  shape(pen, body, 'M0 0q10-2 15 8t25 9h38q16 0 22-14l8 2q0 39-30 39H26Q2 44 0 0z');
  stroke(pen, GOLD, 1.8, 'M12 24q14 14 34 7t44-2M104 4q-3-10 5-10t3 8');
  stroke(pen, GOLD, 3, 'M28 45v9M76 45v9M6 46q-8 0-6 5t12 4h88q14-1 15-14');
}

/**
 * Returns the four animation frames of the gallop, drawn at twice their size so that they stay sharp on high-resolution
 * screens.
 */
export function createGallopFrames(): CanvasPicture[] {
  return [0, 1, 2, 3].map((frame) =>
    createPicture(2 * DRAWN_WIDTH, 2 * SLEIGH_HEIGHT, (pen) => {
      // The phases are 0, a quarter, a half and three quarters of a turn. A fifth frame would
      // equal the first, so the loop closes smoothly. `Math.sin(phase)` gives the beats 0, 1, 0
      // and -1.
      const phase = (frame * FULL_TURN) / 4;
      // After this, all coordinates refer to a picture of `DRAWN_WIDTH` by `SLEIGH_HEIGHT`,
      // whatever its real resolution.
      pen.scale(2, 2);
      pen.lineCap = pen.lineJoin = 'round';
      // These lines come before the animals and the sleigh, which then cover their ends.
      stroke(pen, '#7A5230', 1.2, `M118 66Q170 ${80 + 3 * Math.sin(phase)} 222 70M118 66Q208 56 296 66`);
      drawAt(pen, 268, 74, 0, () => reindeer(pen, phase));
      // The shifted phase keeps the two reindeer from moving in step.
      drawAt(pen, 196, 78, 0, () => reindeer(pen, phase + 0.6 * Math.PI), 0.96, 0.96);
      drawAt(pen, 20, 58, 0, () => sleigh(pen, Math.sin(phase)));
    }),
  );
}
