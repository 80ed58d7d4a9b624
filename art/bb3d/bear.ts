// The bear. It faces right and stands on the line y = 380.
import { repeat } from '../brush/chance';
import { lerp } from '../brush/colour';
import { chain, following, joint, turn, type Move, type Piece } from './figure';

/**
 * pickColour spaces the shades evenly, so their order and number shape the lighting: with six, a
 * light of 0.5 is place 2.5, halfway between the third and the fourth.
 */
const RUBY = ['#2c030d', '#66081d', '#a9122c', '#e52a40', '#ff7570', '#ffd9cc'];
const IVORY = ['#8c3040', '#f0c4bc', '#ffe9e4', '#ffffff', '#ffffff'];
const JET = ['#16020a', '#2c0510', '#520a1c', '#a8404f'];
/**
 * A shining piece has no facets: the first colour becomes the blurred glow around it, the last one
 * its fill.
 */
const EMBER = ['#ffb347', '#fff6d8'];

/** Three claws that begin at one point. They are longer on a raised paw. */
const claws = (x: number, y: number, traits: Partial<Piece>, length = 1): Piece[] =>
  repeat(3, (at) => {
    // Each claw begins 11 units left of the one before and 1 lower: from x = 462 they start at
    // 462, 451 and 440.
    const [left, top] = [x - 11 * at, y + at];
    // The tip is measured from `y`, not `top`, so all three tips end at one height. With y = 366
    // and length 1 that is 380, the ground line.
    const [bend, tip] = [`${left + 10 * length},${top + 3}`, `${left + 15 * length},${y + 14 * length}`];
    return { outline: `${left},${top} ${bend} ${tip} ${left + 1},${top + 6}`, stone: IVORY, ...traits };
  });

/**
 * These pieces have no move, so they stay planted in every pose. The trunk is painted later and
 * covers their upper ends.
 */
const FAR_LEGS: Piece[] = [
  {
    outline: '216,256 290,262 296,306 286,338 289,356 308,363 315,378 254,378 246,352 228,318',
    peaks: '262,298 266,342 284,367',
    stone: RUBY,
    far: true,
  },
  ...claws(305, 364, { far: true }),
  {
    outline: '340,250 404,256 392,304 376,340 376,356 392,364 398,378 340,378 334,352 332,306',
    peaks: '364,296 355,344 368,367',
    stone: RUBY,
    far: true,
  },
  ...claws(388, 364, { far: true }),
];

/**
 * Peaks must lie inside their outline, because the triangulation takes them as inner points.
 */
const TRUNK: Piece[] = [
  { outline: '160,196 142,204 137,222 154,220', peaks: '148,210', stone: RUBY },
  {
    outline: `148,232 157,192 188,163 236,150 290,156 328,145 366,126 402,130 436,156 448,230 424,290 380,304 346,306
      322,320 318,305 294,316 288,301 266,308 240,294 172,280`,
    peaks: '236,184 284,192 326,182 368,164 404,176 280,236 318,228 300,274 340,270 390,240',
    stone: RUBY,
  },
  {
    outline: `146,232 157,192 190,165 232,172 260,208 263,256 246,298 220,328 210,354 229,363 237,380 166,380 159,366
      162,332 150,314 158,304 149,274`,
    peaks: '186,204 222,210 230,254 186,256 198,298 186,340 200,366',
    stone: RUBY,
  },
  ...claws(227, 366, {}),
];

function foreleg(lift: number): Piece[] {
  // At full lift, points above y = 256 keep still and points below 308 turn by the whole -42°. As
  // y grows downward, a negative angle swings what hangs below the pivot forward.
  const elbow = joint([394, 282], -42 * lift, 26);
  // The elbow bends first, then the shoulder turns the result. How much a point turns depends on
  // its resting height in both steps.
  const arm = joint([380, 196], -26 * lift, 56, elbow);
  // The paw lies below both bending zones, so plain turns with the same pivots and angles keep it
  // on the arm. Change them here whenever they change above. At full lift, 84 - 42 - 26 leaves the
  // paw tilted by 16°.
  const paw = chain(turn([420, 354], 84 * lift), turn([394, 282], -42 * lift), turn([380, 196], -26 * lift));
  return [
    {
      outline: `364,136 398,146 420,192 426,246 432,292 439,330 440,356 422,374 397,362 380,332 366,322 369,306 352,296
        355,282 338,238 338,182`,
      peaks: '372,178 394,214 364,228 392,262 400,304 414,344',
      stone: RUBY,
      move: arm,
    },
    {
      outline: '398,350 416,336 440,342 460,354 469,368 466,380 404,380 396,366',
      peaks: '420,356 446,363',
      stone: RUBY,
      move: paw,
    },
    ...claws(462, 366, { move: paw }, 1 + 0.7 * lift),
  ];
}

function head(move: Move, gape: number): Piece[] {
  // The jaw opens about its resting hinge before the head moves; in the other order the hinge
  // would no longer be at that point.
  const jaw = chain(turn([498, 234], gape), move);
  // It turns by only a quarter of the gape, 7.5° when the jaw opens by 30°, and is painted first,
  // so it shows between jaw and skull.
  const throat: Piece = { outline: '496,226 548,230 530,240 540,248 496,250', stone: JET };
  return [
    { ...throat, move: chain(turn([498, 234], gape / 4), move) },
    { outline: '542,240 547,228 550,240', stone: IVORY, move: jaw },
    { outline: '490,232 520,236 555,238 552,248 526,254 492,258', peaks: '520,245', stone: RUBY, move: jaw },
    ...[
      { outline: '486,168 486,154 494,147 505,150 508,160 504,172', peaks: '496,159', stone: RUBY, far: true },
      { outline: '547,232 555,232 550,248', stone: IVORY },
      {
        outline: `460,176 484,162 511,167 527,184 534,197 560,208 566,220 560,234 538,237 514,234 500,252
          480,262 474,254 458,258 457,244 442,240 449,226 443,206`,
        peaks: '498,184 474,200 506,208 484,230 536,216',
        stone: RUBY,
      },
      { outline: '552,204 565,208 570,217 564,225 554,219', peaks: '561,214', stone: JET },
      { outline: '458,182 452,166 457,152 471,148 483,156 484,173', peaks: '470,160', stone: RUBY },
      { outline: '464,176 461,164 469,158 477,164 477,173', stone: JET },
      { outline: '502,186 527,196 519,203 507,199', stone: JET },
      { outline: '508,191 522,197 512,199', stone: EMBER, shines: true },
    ].map((piece) => ({ ...piece, move })),
  ];
}

/** `lift` runs from 0 (on all fours) to 1 (a paw raised and the mouth open). */
export function bear(lift: number): Piece[] {
  const carriage = chain(turn([470, 205], lerp(2, 4, lift)), turn([380, 205], lerp(3, -24, lift)));
  // The neck joins trunk and head: points up to x = 390 stay, those from 480 on go with the head,
  // and one at 435 makes half the head's shift.
  const neck: Piece = {
    outline: '398,129 438,147 476,166 488,240 466,262 460,282 449,273 438,296 418,270 400,200',
    peaks: '430,180 458,200 432,224 446,252',
    stone: RUBY,
    move: following(carriage, 390, 480),
  };
  // Later pieces cover earlier ones and cast their shadow only on what is already painted, so this
  // order must run from back to front.
  return [...FAR_LEGS, ...TRUNK, neck, ...foreleg(lift), ...head(carriage, lerp(4, 30, lift))];
}
