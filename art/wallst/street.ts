// People and things in the street, in metres. They stand on the origin.
import { repeat, type Chance } from '../brush/chance';
import { box, circle, oval, taper } from '../brush/outlines';
import type { CanvasContext } from '../brush/paper';
import { fillOutline, strokeOutline } from '../brush/strokes';
import { paintOutlinedShape, LEVEL, strokeInk, createToneGradient, SLANT, encodeTone, UPRIGHT } from './plate';

/**
 * Each outline has its foot at height -1.69, so the hatband that paintMan fills across that height
 * fits whichever one is picked. Up is negative in these paths.
 */
const HATS = [
  'M-.115-1.69-.095-1.82Q-.05-1.85 0-1.815.05-1.85.095-1.82L.115-1.69z',
  'M-.11-1.69C-.125-1.88.125-1.88.11-1.69z',
  'M-.11-1.69V-1.79H.11V-1.69z',
];

/**
 * The sheet is drawn about its own middle, so `tilt`, in radians, turns it in place. Saving and
 * restoring the pen keeps that shift and turn from reaching what the caller draws next.
 */
export function paintNewspaper(pen: CanvasContext, x: number, y: number, tilt: number, hair: number): void {
  pen.save();
  pen.translate(x, y);
  pen.rotate(tilt);
  paintOutlinedShape(pen, 'M-.17-.22Q0-.26.17-.21L.16.22Q0 .17-.18.22z', encodeTone(0), hair);
  fillOutline(pen, box(-0.12, -0.17, 0.24, 0.07), encodeTone(1));
  // The four rows fall at -0.04, 0.015, 0.07 and 0.125, each made of two dashes of 0.1 with a gap
  // of 0.04 between the columns.
  strokeInk(pen, repeat(4, (row) => `M-.12 ${row * 0.055 - 0.04}h.1m.04 0h.1`).join(''), hair * 0.8);
  pen.restore();
}

/** A man in a hat and a coat, seen from behind; `hair` is the width of the finest line at his distance. */
export function paintMan(pen: CanvasContext, hair: number, random: Chance, agitation = 0): void {
  const coat = random.pick([0.45, 0.66, 0.76, 0.84, 0.9]);
  // Tones run across the coat from x -0.3 to 0.3. A coat of 0.45 goes from 0.65 over 0.45 to 0.17.
  const cloth = createToneGradient(
    pen,
    [-0.3, 0],
    [0.3, 0],
    [coat + 0.2, coat, coat, coat - 0.28],
    random.pick([SLANT, 60]),
  );
  const stride = random.between(0.04, 0.2);
  // The legs start at -0.7, above the coat's hem at -0.5, so the coat painted later hides their
  // tops. The minus before the stride is plain text in the path, so the stride must stay positive.
  strokeInk(pen, `M-.07-.7-${stride} -.03M.07-.7 ${stride} -.03`, 0.12);
  // A draw is taken even when `agitation` is 0, so the random sequence moves on by one either way.
  // Paper, hand and sleeve come in that order, and all before the shoulders, which then cover the
  // top of the arm.
  if (random() < agitation) {
    const side = random.pick([-1, 1]);
    if (random() < 0.55) paintNewspaper(pen, side * 0.36, -2.14, side * random() * 0.5, hair);
    paintOutlinedShape(pen, circle(side * 0.35, -1.95, 0.052), encodeTone(0), hair);
    paintOutlinedShape(
      pen,
      taper([side * 0.2, -1.38], 0.075, [side * 0.38, -1.6], 0.06) +
        taper([side * 0.38, -1.6], 0.06, [side * 0.36, -1.85], 0.048),
      cloth,
      hair,
    );
  }
  const shoulders =
    'M-.08-1.5-.24-1.43Q-.3-1.4-.3-1.25L-.28-.85-.23-.85-.25-.5H.25L.23-.85.28-.85.3-1.25Q.3-1.4.24-1.43L.08-1.5z';
  // Half of this stroke lies outside the outline and stays visible as a rim that sets the man off
  // from whatever is behind him. The coat covers the inner half.
  strokeOutline(pen, shoulders, hair * 3.6, encodeTone(0));
  paintOutlinedShape(pen, shoulders, cloth, hair);
  paintOutlinedShape(pen, oval(0, -1.6, 0.088, 0.115) + oval(0, -1.6, 0.105, 0.03), encodeTone(0.05), hair);
  fillOutline(pen, 'M-.088-1.68H.088Q.085-1.56 0-1.555-.085-1.56-.088-1.68z', encodeTone(1));
  paintOutlinedShape(pen, 'M-.09-1.52Q0-1.49.09-1.52L.12-1.45Q0-1.41-.12-1.45z', encodeTone(coat - 0.25), hair);
  const felt = random.pick([0, 0, 0, 0.15, 0.4]);
  const hat = createToneGradient(pen, [-0.14, 0], [0.14, 0], [felt + 0.35, felt, felt - 0.2], UPRIGHT);
  // Shifting to the middle of the head, turning and shifting back tilts the hat about the point
  // (0, -1.6). Nothing here undoes the turn, so it must follow the body and head, and the pen goes
  // back to the caller still turned.
  pen.translate(0, -1.6);
  pen.rotate(random.between(-0.16, 0.16));
  pen.translate(0, 1.6);
  paintOutlinedShape(pen, oval(0, -1.68, 0.19, 0.045), encodeTone(felt * 0.8), hair);
  paintOutlinedShape(pen, random.pick(HATS), hat, hair);
  fillOutline(pen, 'M-.113-1.725Q0-1.705.113-1.725V-1.69Q0-1.66-.113-1.69z', encodeTone(1));
}

/** A car of that time, facing right. */
export function paintCar(pen: CanvasContext): void {
  fillOutline(pen, oval(0, 0, 2.6, 0.16), encodeTone(0.7, LEVEL));
  const body = 'M-1.9-.5Q-2-1.2-1.75-1.75-1.65-1.9-1.3-1.9H.45L.62-1.25 1.9-1.2V-.5z';
  paintOutlinedShape(pen, body, createToneGradient(pen, [0, -1.9], [0, -0.5], [0.95, 0.5, 0.3, 0.9], LEVEL), 0.04);
  paintOutlinedShape(
    pen,
    box(-1.5, -1.72, 0.52, 0.44, 0.07) + box(-0.86, -1.72, 0.56, 0.44, 0.05) + box(-0.18, -1.72, 0.54, 0.44, 0.05),
    encodeTone(0),
    0.03,
  );
  strokeOutline(pen, 'M-1.85-1.15H1.85', 0.05, encodeTone(0));
  const wings = 'M-2.1-.42C-1.9-1.1-.8-1.05-.62-.42H.3C.9-.5.9-1.15 2.05-.72';
  // The wider stroke goes first: 0.2 under 0.12 leaves a rim of 0.04 on each side of the line.
  strokeOutline(pen, wings, 0.2, encodeTone(0));
  strokeInk(pen, wings, 0.12);
  paintOutlinedShape(pen, circle(2, -1.08, 0.12), encodeTone(0), 0.04);
  for (const x of [-1.3, 1.42]) {
    paintOutlinedShape(pen, circle(x, -0.38, 0.28), encodeTone(0), 0.11);
    // The diagonal spokes start 0.2 from the hub both ways, which is 0.283 along the slant and so
    // ends at the wheel's radius of 0.28.
    strokeInk(pen, `M${x - 0.28} -.38h.56M${x} -.66v.56M${x - 0.2} -.58l.4.4m0-.4-.4.4`, 0.035);
  }
}

export function paintStreetLamp(pen: CanvasContext): void {
  const post = 'M0 0V-5.4M-.75-5Q-.7-4.4 0-4.5.7-4.4.75-5';
  // Here too the broad stroke lies beneath the ink and leaves a rim of 0.07. The globes come last
  // and cover the ends of the arms.
  strokeOutline(pen, post, 0.26, encodeTone(0));
  strokeInk(pen, post, 0.12);
  strokeInk(pen, 'M0 0V-1.1', 0.28);
  paintOutlinedShape(
    pen,
    circle(0, -5.75, 0.32) + circle(-0.75, -5.2, 0.26) + circle(0.75, -5.2, 0.26),
    encodeTone(0),
    0.05,
  );
}
