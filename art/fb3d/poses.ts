import { points } from '../brush/outlines';

/** The directions of the upper and the lower part of a limb in degrees: 0 hangs down, 90 points right, 180 up. */
export type Limb = readonly [number, number];

export interface Pose {
  /** Whether the player is seen from the side, facing right. Otherwise he faces the viewer. */
  sideOn?: boolean;
  /** How far the trunk leans to the right, in degrees. */
  lean: number;
  /** First the far (or left) limb, then the near (or right) one. */
  arms: readonly [Limb, Limb];
  legs: readonly [Limb, Limb];
  /** Centimetres between the grass and the lower foot, for a player who jumps. */
  air?: number;
  /** Centimetres from the middle of the picture to the hips. */
  shift?: number;
  /** Below 1 if the thighs point at the viewer and so look shorter. */
  crouch?: number;
  /** Whether the player holds up a card. */
  card?: boolean;
}

/** Reads two limbs from a text of pairs "upper,lower upper,lower …". */
function pair(text: string, first = 0, second = 1): [Limb, Limb] {
  const limbs = points(text);
  return [limbs[first] ?? [0, 0], limbs[second] ?? [0, 0]];
}

/**
 * The positions of one leg during a step: landing, standing, pushing off, heel up, knee forward, reaching out. `SWING`
 * is the same for an arm.
 */
const STRIDE = '26,6 6,-26 -20,-44 -14,-100 40,-52 56,26';
const SWING = '-38,30 -12,70 34,128 30,125 -6,78 -52,12';

export function createRunningPose(frame: number): Pose {
  const [arms, legs] = [pair(SWING, (frame + 3) % 6, frame), pair(STRIDE, (frame + 3) % 6, frame)];
  return { sideOn: true, lean: 11, arms, legs, air: frame % 3 === 2 ? 5 : 0 };
}

export const READY: Pose = { lean: 0, arms: pair('-34,-58 34,58'), legs: pair('-34,-6 34,6'), crouch: 0.82 };

export const DIVES: Pose[] = [
  { lean: 32, arms: pair('172,132 104,138'), legs: pair('-42,-48 28,-22'), shift: -8 },
  { lean: 62, arms: pair('136,116 104,116'), legs: pair('-62,-70 -22,-66'), air: 22, shift: -8 },
  { lean: 82, arms: pair('112,96 86,98'), legs: pair('-92,-104 -66,-90'), air: 34, shift: -10 },
];

export const CHEERS: Pose[] = [
  { lean: -2, arms: pair('-128,-164 128,164'), legs: pair('-10,-4 12,2') },
  { lean: 3, arms: pair('-108,-172 140,168'), legs: pair('-6,-2 26,-34'), air: 7 },
];

export const CARDS: Pose[] = [
  { lean: 0, arms: pair('-14,-4 64,166'), legs: pair('-7,-3 7,3'), card: true },
  { lean: -2, arms: pair('-40,24 152,184'), legs: pair('-7,-3 7,3'), card: true },
];
