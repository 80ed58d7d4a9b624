// The bull. It faces right and stands on the line y = 380.
import { lerp } from '../brush/colour';
import { chain, following, joint, turn, type Move, type Piece } from './figure';

/**
 * Keep these from dark to light: light 0 picks the first and 1 the last, and the first also
 * colours the piece's shadow.
 */
const SAPPHIRE = ['#051240', '#0b2a82', '#154fd0', '#2f80ff', '#7fc2ff', '#e2f4ff'];
const IVORY = ['#27468c', '#6a8fd4', '#b4cdf4', '#eaf3ff', '#ffffff'];
const JET = ['#040a26', '#0a1a52', '#1a3788', '#5f8fe0'];
const HOOF = ['#0b1f60', '#23428f', '#5278c4', '#b4cdf4'];
const SPARK = ['#7fe3ff', '#ffffff'];

/**
 * At a charge of 1 the far legs spread: the hind hoof swings about 10 units back and the fore hoof
 * about 8 forward. At 0 both stand as drawn.
 */
function farLegs(charge: number): Piece[] {
  // The bend lies between y = 205 and 265. The hoof is entirely below it, so it makes the full
  // turn and stays attached to the leg.
  const hind = joint([240, 235], 4 * charge, 30);
  const fore = turn([405, 250], -4 * charge);
  return [
    {
      outline: '212,226 274,232 284,270 266,302 256,320 266,348 275,361 251,364 246,352 231,324 224,308 228,282',
      peaks: '254,266 245,308 256,348',
      stone: SAPPHIRE,
      move: hind,
    },
    { outline: '251,363 275,360 286,378 254,378', peaks: '267,369', stone: HOOF, move: hind },
    {
      outline: '390,240 428,244 446,276 464,298 463,314 446,338 439,351 420,339 429,327 440,309 416,298 394,282',
      peaks: '420,272 451,304 436,334',
      stone: SAPPHIRE,
      move: fore,
    },
    { outline: '421,338 440,350 427,370 406,352', peaks: '424,352', stone: HOOF, move: fore },
  ].map((piece) => ({ ...piece, far: true }));
}

const TAIL: Piece[] = [
  {
    outline: '176,196 154,180 144,154 150,128 170,112 194,110 194,117 174,120 158,133 153,153 162,173 188,180',
    peaks: '158,176 148,154 154,131 172,116',
    stone: SAPPHIRE,
  },
  { outline: '188,112 202,100 222,99 244,86 234,110 216,122 200,123', peaks: '208,111 224,106', stone: SAPPHIRE },
];

/**
 * The hoof begins at y = 361 and the leg ends at 362; this overlap keeps a gap from showing
 * between them.
 */
const TRUNK: Piece[] = [
  {
    outline: `172,194 192,170 232,163 276,168 314,150 350,122 388,112 424,128 442,200 436,262 412,294 362,298 316,290
      274,272 238,256 184,242`,
    peaks: '240,196 284,200 322,188 356,158 392,150 272,238 310,236 336,266 360,220 400,250',
    stone: SAPPHIRE,
  },
  {
    outline: `165,196 188,169 228,163 254,186 263,226 248,264 220,294 198,314 186,342 188,362 164,362 165,326
      159,299 179,275 168,238`,
    peaks: '196,196 226,196 234,230 200,238 208,272 181,310',
    stone: SAPPHIRE,
  },
  { outline: '164,361 188,361 197,380 162,380', peaks: '179,369', stone: HOOF },
];

/**
 * The hoof has to end at y = 380, the height that is placed on the ground line. At scale 1.1,
 * ending 4 units lower would put it 4.4 pixels off, beyond the 3 that the check allows.
 */
const FORELEG: Piece[] = [
  {
    outline: `362,136 394,142 416,186 422,230 408,268 398,300 402,320 395,340 400,362 375,362 375,340
      370,318 362,290 345,264 333,216 340,170`,
    peaks: '372,172 392,204 360,212 388,242 380,278 386,324',
    stone: SAPPHIRE,
  },
  { outline: '375,361 400,361 410,380 373,380', peaks: '391,369', stone: HOOF },
];

function head(move: Move): Piece[] {
  // All pieces are drawn in the resting position and get the same move at the end, so the head
  // stays rigid. A move set on a single piece here would be overwritten.
  return [
    {
      outline: '500,152 522,153 540,146 552,130 554,108 562,132 553,156 532,168 508,170',
      peaks: '526,160 546,151 556,132',
      stone: IVORY,
      far: true,
    },
    {
      outline: '468,152 492,143 514,153 528,179 537,202 548,220 540,248 520,252 504,242 474,238 453,210 455,174',
      peaks: '496,164 509,182 480,190 486,214 516,212',
      stone: SAPPHIRE,
    },
    { outline: '521,224 540,213 553,226 553,242 543,255 525,257 514,245', peaks: '536,230 533,245', stone: SAPPHIRE },
    { outline: '533,231 543,226 546,235 540,239', stone: JET },
    { outline: '512,241 531,249 547,249 530,252', stone: JET },
    { outline: '467,178 448,164 426,166 440,185 462,191', peaks: '448,176', stone: SAPPHIRE },
    { outline: '487,180 516,192 508,201 494,195', stone: JET },
    { outline: '494,186 511,193 500,195', stone: SPARK, shines: true },
    {
      outline: '467,169 459,150 466,128 488,114 514,108 538,88 526,116 501,129 486,140 484,152 488,164',
      peaks: '473,152 477,133 495,121 519,112',
      stone: IVORY,
    },
  ].map((piece) => ({ ...piece, move }));
}

/** `raised` runs from 0 (the horns lowered to attack) to 1 (the head held high). */
export function bull(raised: number): Piece[] {
  // The head turns about its own pivot first, then about the base of the neck. The angles add up:
  // 8 + 22 = 30° downward when lowered, 13 - 23 = -10°, so upward, when raised.
  const carriage = chain(turn([478, 190], lerp(8, 13, raised)), turn([385, 190], lerp(22, -23, raised)));
  // The rear edge at x = 384 makes less than 1 % of the head's shift, so the neck stays joined to
  // the trunk.
  const neck: Piece = {
    outline: '384,112 424,120 460,138 488,158 490,214 470,240 456,266 432,286 408,256 392,190',
    peaks: '420,156 456,176 428,204 458,216 434,248',
    stone: SAPPHIRE,
    move: following(carriage, 380, 490),
  };
  // The far legs take the opposite value, because they spread as the head goes down. The foreleg
  // follows the neck to cover its lower end.
  return [...farLegs(1 - raised), ...TAIL, ...TRUNK, neck, ...FORELEG, ...head(carriage)];
}
