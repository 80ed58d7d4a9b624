/*
 * Paints the stand with its two tiers of seats and fans, the glazed boxes between them and the
 * parapet in front. `paintStand` works from the back to the front, because each part covers the
 * lower edge of what is behind it. `lightAt` returns a filter for one spot, and the rows pass
 * their colours through it or hand it on to the crowd's painters. The fans of both tiers share one
 * random sequence, so an extra draw anywhere changes all the seats painted after it.
 */
import { createChance, noise, type Chance } from '../brush/chance';
import { ease, lerp, mixColours } from '../brush/colour';
import { box, circle } from '../brush/outlines';
import { drawAsLight, drawBlurred, type CanvasContext } from '../brush/paper';
import { drawAt, createGradient, createDownwardGradient, fillOutline, strokeOutline } from '../brush/strokes';
import { paintEmptySeat, paintFlag, paintSpectator, type LightFilter } from './crowd';
import { across, camera, EAST, LOWER_TIER, getSeat, UPPER_TIER, wall, WEST, type Match, type StandTier } from './site';

const BLOCK = 15;
const AISLES = across(BLOCK, BLOCK / 2);
/**
 * The distance to the nearest aisle. Aisles are at odd multiples of 7.5 m, so x = 0 is in the
 * middle of a block and gives 7.5.
 */
const toAisle = (x: number): number => Math.min(...AISLES.map((aisle) => Math.abs(aisle - x)));

/**
 * The light on the stand. By day the roof shades the upper rows; at night the upper rows and the corners are darker.
 */
function lightAt(x: number, y: number, match: Match): LightFilter {
  if (match === 'day') {
    // The edge of the shade waves by half a metre and repeats every 7.5 m, like the bays of the
    // roof. A seat at y = 17.5 counts as 18 at x = 0, but as 17 at x = 3.75.
    const shade = ease(17.2, 18.8, y + 0.5 * Math.cos((x * 2 * Math.PI) / 7.5));
    return (colour) =>
      mixColours(mixColours(colour, '#b9cbe0', 0.1 + y / 200), '#1c2c50', shade * lerp(0.36, 0.62, ease(18, 28, y)));
  }
  const gloom = 0.24 + 0.42 * ease(0, 28, y) + 0.27 * ease(6, 40, Math.abs(x - 6));
  return (colour) => mixColours(colour, '#0a142c', gloom);
}

const EXIT_ROW = 9;

function paintExit(pen: CanvasContext, tier: StandTier, x: number, match: Match): void {
  const [, floor, z] = getSeat(tier, EXIT_ROW, x);
  const lit = lightAt(x, floor, match);
  const [[, lintel], [, sill]] = [camera.see([x, floor + 2.1, z]), camera.see([x, floor, z])];
  const passage = match === 'day' ? ['#0e1526', '#1a2438', '#46536b'] : ['#05080f', '#1c1a1c', '#8f7040'];
  fillOutline(pen, wall(x - 1.35, x + 1.35, floor, floor + 2.3, z), lit('#76839a'));
  // The opening is 0.2 m smaller than the frame at the sides and the top, but not at the floor.
  // Its colours skip the light filter, so the passage looks the same in every block.
  fillOutline(pen, wall(x - 1.15, x + 1.15, floor, floor + 2.1, z), createDownwardGradient(pen, lintel, sill, passage));
}

function paintRow(pen: CanvasContext, tier: StandTier, row: number, match: Match, random: Chance): void {
  const [, y, z] = getSeat(tier, row, 0);
  // Each strip is 0.1 m wider than the step, so that no gap shows between neighbours. Short strips
  // let the light change along the row.
  for (const x of across(3)) fillOutline(pen, wall(x, x + 3.1, y - 0.6, y + 0.6, z), lightAt(x, y, match)('#222b40'));
  for (const x of AISLES) {
    const lit = lightAt(x, y, match);
    fillOutline(pen, wall(x - 0.62, x + 0.62, y - 0.6, y + 0.6, z), lit('#7d8898'));
    fillOutline(pen, wall(x - 0.62, x + 0.62, y + 0.42, y + 0.6, z), lit('#c3cbd4'));
    if (row === EXIT_ROW) paintExit(pen, tier, x, match);
  }
  const emptying = match === 'night-empty';
  for (const x of across(0.56)) {
    const lit = lightAt(x, y, match);
    // Rows 7 to 11 leave 1.5 m free on both sides of the aisle. The exit's frame reaches 1.35 m,
    // so no seat of its own row stands in front of it.
    const byExit = row >= EXIT_ROW - 2 && row < EXIT_ROW + 3;
    if (toAisle(x) < (byExit ? 1.5 : 0.8)) {
      // The draw comes last in the condition and happens only in the emptying stand. Day and night
      // therefore use up the same random numbers here, which keeps their fans alike.
      if (emptying && !byExit && toAisle(x) < 0.5 && random() < 0.4)
        paintSpectator(pen, [x, y + 0.4, z], 0, lit, random);
      continue;
    }
    paintEmptySeat(pen, [x, y, z], lit);
    // The fourth power leaves small groups between empty seats: noise of 0.5 gives a chance of
    // about 5 %, noise of 1 gives 52 %.
    const taken = emptying ? 0.02 + 0.5 * noise((x + 200) / 3, y / 1.4) ** 4 : 0.95;
    if (random() < taken) paintSpectator(pen, [x + random.between(-0.08, 0.08), y, z], emptying ? 0 : 0.2, lit, random);
    if (!emptying && row < tier.rows - 5 && random() < (tier === LOWER_TIER ? 0.004 : 0.0015))
      paintFlag(pen, [x, y, z], lit, random);
  }
}

/** The glazed boxes between the tiers, under a ribbon in the club's colours. */
function paintBoxes(pen: CanvasContext, match: Match, random: Chance): void {
  const night = match !== 'day';
  const z = UPPER_TIER.front + 0.4;
  fillOutline(pen, wall(WEST, EAST, 9.5, 13, z), night ? '#0a1020' : '#27344c');
  for (const x of across(2.5)) {
    // The draw stands before `night`, so it is also made by day. Otherwise the day's boxes would
    // get different guests from the night's.
    const lamps = random() < (match === 'night' ? 0.85 : 0.3) && night;
    const glass = lamps
      ? mixColours('#7a5630', '#e8b96e', random())
      : mixColours(night ? '#101a30' : '#34547c', night ? '#1a2a48' : '#6690b8', random());
    fillOutline(pen, wall(x + 0.1, x + 2.4, 10.6, 12.3, z), glass);
    const guest = [x + random.between(0.5, 2), 10.6, z] as const;
    if (match !== 'night-empty' && random() < 0.7)
      drawAt(pen, camera.see(guest), camera.scaleAt(guest), () =>
        fillOutline(pen, box(-0.22, -1, 0.44, 1, 0.14) + circle(0, -1.13, 0.13), '#1a1c2c'),
      );
  }
  fillOutline(pen, wall(WEST, EAST, 12.5, 13.9, z), night ? '#1b2740' : '#e9eef5');
  fillOutline(pen, wall(WEST, EAST, 12.75, 13.6, z), night ? '#123a8c' : '#1f5fc4');
  for (const x of across(7.5))
    for (const step of [0, 0.7, 1.4]) {
      const left = x + step;
      const slash = camera.face(
        [left, 12.75, z],
        [left + 0.5, 13.6, z],
        [left + 0.85, 13.6, z],
        [left + 0.35, 12.75, z],
      );
      fillOutline(pen, slash, step ? '#8cc6ff' : '#c6f432');
    }
  if (night)
    drawAsLight(pen, () => drawBlurred(pen, 6, () => fillOutline(pen, wall(WEST, EAST, 12.6, 13.7, z), '#12306c')));
}

/** Darkens the left part of the stand, because the app shows the portfolio's total over it. */
function paintCalm(pen: CanvasContext): void {
  // Left of x = -22 the first colour simply continues. The wall ends at x = 0, where the gradient
  // is already transparent, so no edge shows.
  const dusk = createGradient(pen, camera.see([-22, 12, UPPER_TIER.front]), camera.see([-2, 12, UPPER_TIER.front]), [
    '#0a142c94',
    '#0a142c00',
  ]);
  fillOutline(pen, wall(WEST, 0, 9.5, 14, UPPER_TIER.front + 0.4), dusk);
}

function paintParapet(pen: CanvasContext, match: Match): void {
  const lit = lightAt(0, 0, match);
  fillOutline(pen, wall(WEST, EAST, 0, 1.55, LOWER_TIER.front), lit('#2c3c5c'));
  strokeOutline(pen, camera.edge([WEST, 1.55, LOWER_TIER.front], [EAST, 1.55, LOWER_TIER.front]), 1.3, lit('#62748f'));
}

export function paintStand(pen: CanvasContext, match: Match): void {
  // In the evening the app lays the day's picture over the night's, so both must show the same fans in the same seats.
  const random = createChance(match === 'night-empty' ? 5 : 11);
  for (let row = UPPER_TIER.rows - 1; row >= 0; row--) paintRow(pen, UPPER_TIER, row, match, random);
  // The boxes have their own random sequence, so changes to them don't move the fans of the lower
  // tier, which is painted later.
  paintBoxes(pen, match, createChance(3));
  if (match !== 'day') paintCalm(pen);
  for (let row = LOWER_TIER.rows - 1; row >= 0; row--) paintRow(pen, LOWER_TIER, row, match, random);
  paintParapet(pen, match);
}
