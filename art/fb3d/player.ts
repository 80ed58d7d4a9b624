// A football player with movable limbs, in centimetres, with the hips at the origin.
import { lerp, mixColours } from '../brush/colour';
import { blunt, flat, group, line, marked, placed, raised, turned, type Layer } from '../brush/enamel';
import { box, circle, oval, polyline, sleeve, taper, toward, turnedAbout, type Point } from '../brush/outlines';
import type { Limb, Pose } from './poses';

export interface Kit {
  shirt: string;
  shorts: string;
  socks: string;
  trim: string;
  boots: string;
  hair: string;
  /**
   * Gloves also mean long sleeves: `arm` then paints the bare part in the shirt's colour.
   */
  gloves?: string;
}

const SKIN = '#e2b894';
const matt = (...layers: Layer[]): Layer => raised(group(...layers), 1, 0.25);
/**
 * A share above 1 goes past `to`. `arm` uses 1.12 to put the hand 3 cm beyond the wrist on a
 * forearm of 25 cm.
 */
const between = (from: Point, to: Point, share: number): Point => [
  lerp(from[0], to[0], share),
  lerp(from[1], to[1], share),
];

/**
 * A pose counts its angles from hanging down, `toward` from pointing right with y going down,
 * hence 90 minus the angle. The lower angle is absolute and not relative to the upper one. A thigh
 * of 43 cm at 26° puts the knee 18.9 to the right and 38.6 below the hip.
 */
function bones(root: Point, [upper, lower]: Limb, lengths: Point): [Point, Point, Point] {
  const middle = toward(root, 90 - upper, lengths[0]);
  return [root, middle, toward(middle, 90 - lower, lengths[1])];
}

type Shade = (colour: string) => string;

function leg(
  [hip, knee, ankle]: [Point, Point, Point],
  toeTurn: number,
  toeLength: number,
  kit: Kit,
  shade: Shade,
): Layer {
  // The sock starts at the cuff, a fifth of the way down the shin, and is widest at the calf. It
  // is painted after the skin so that it covers the skin's lower end.
  const [calf, cuff] = [between(knee, ankle, 0.36), between(knee, ankle, 0.2)];
  return group(
    matt(
      flat(taper(hip, 9.5, knee, 6) + taper(knee, 6, calf, 6), shade(SKIN)),
      flat(taper(cuff, 6.2, calf, 6.7) + taper(calf, 6.7, ankle, 3.9), shade(kit.socks)),
      flat(taper(ankle, 4.8, toward(ankle, toeTurn, toeLength), 3.2), shade(kit.boots)),
    ),
    matt(flat(circle(...hip, 10.5) + sleeve(hip, 10.5, between(hip, knee, 0.6), 10.5), shade(kit.shorts))),
  );
}

function arm([shoulder, elbow, wrist]: [Point, Point, Point], kit: Kit, shade: Shade): Layer {
  const bare = shade(kit.gloves ? kit.shirt : SKIN);
  return matt(
    flat(taper(shoulder, 6, elbow, 4.8) + taper(elbow, 5, wrist, 3.6), bare),
    flat(taper(shoulder, 6.6, between(shoulder, elbow, 0.45), 5.9), shade(kit.shirt)),
    flat(circle(...between(elbow, wrist, 1.12), kit.gloves ? 6.4 : 4.3), shade(kit.gloves ?? SKIN)),
  );
}

/**
 * Both trunks are drawn upright with the hips at 0, and `drawPlayer` leans them. Here the shirt
 * comes last and covers the neck; in `fullFace` the neck lies over the collar.
 */
const profile = (kit: Kit): Layer =>
  group(
    matt(flat(taper([0, -50], 4.6, [2, -62], 4.6) + oval(3, -70, 10, 11.8) + 'M11-73l4.5 6-5 2z', SKIN)),
    matt(flat('M13-76C12-86-8-87-8-72Q-8-65-4-63L0-71 5-75z', kit.hair)),
    flat(circle(9, -71, 1.2), '#2a1c18'),
    matt(marked('M-12 0Q-10-18-14-38-13-54 0-55 15-52 15-36L12 0z', kit.shirt, line('M-1-36V0', 2.6, kit.trim))),
  );

const fullFace = (kit: Kit): Layer =>
  group(
    matt(
      blunt('M-14 1-13-18-18-47-6-53H6L18-47 13-18 14 1z', 4, kit.shirt),
      line('M-7-54 0-45 7-54', 2.6, kit.trim),
      flat(circle(8, -38, 2.6), kit.trim),
    ),
    matt(flat(`${taper([0, -53], 4.6, [0, -62], 4.8)}${oval(0, -70, 9.4, 11.8)}`, SKIN)),
    matt(flat('M-10-70C-13-88 13-88 10-70Q8-77 0-76.5-8-77-10-70z', kit.hair)),
    flat(circle(-3.6, -70, 1.2) + circle(3.6, -70, 1.2), '#2a1c18'),
    line(
      polyline([
        [-2, -63.5],
        [2, -63.5],
      ]),
      1.3,
      '#8c4a3c',
    ),
  );

/** The player, standing on the grass at y = 0. */
export function drawPlayer(pose: Pose, kit: Kit): Layer {
  const { sideOn, lean, air = 0, shift = 0, crouch = 1 } = pose;
  // Hips and shoulders turn about the origin by the same lean as the trunk, so the limbs stay
  // attached. From the side both limbs of a pair share one root.
  const root = (side: number, width: number, y: number): Point =>
    turnedAbout([sideOn ? 0 : side * width, y], [0, 0], lean);
  const limbsOf = (at: 0 | 1) => {
    const side = at ? 1 : -1;
    // From the side, the far arm and leg are darkened to set them apart from the near ones.
    const shade: Shade = (colour) => (sideOn && !at ? mixColours(colour, '#141c34', 0.25) : colour);
    const joints = bones(root(side, 8, 2), pose.legs[at], [43 * crouch, 43]);
    const reach = bones(root(side, 18, -45), pose.arms[at], [28, 25]);
    // Turns the foot from the direction of the shin. Under an upright shin it points at 16° from
    // the side, nearly level to the right, and at 38° or 142° from the front, outwards.
    const toeTurn = 90 - pose.legs[at][1] - (sideOn ? 74 : 52 * side);
    const toe = toward(joints[2], toeTurn, sideOn ? 16 : 9);
    // The lowest point of the boot. The radii 4.8 and 3.2 are those of the boot in `leg` and have
    // to stay equal to them, or the player would float or sink.
    const sole = Math.max(joints[2][1] + 4.8, toe[1] + 3.2);
    return {
      leg: leg(joints, toeTurn, sideOn ? 16 : 9, kit, shade),
      arm: arm(reach, kit, shade),
      hand: reach[2],
      sole,
    };
  };
  const [far, near] = [limbsOf(0), limbsOf(1)];
  const trunk = turned(lean, 0, 0, sideOn ? profile(kit) : fullFace(kit));
  const card = pose.card ? [raised(flat(box(near.hand[0] - 7, near.hand[1] - 23, 14, 19, 1.5), '#ff2438'), 0.2)] : [];
  // Later layers cover earlier ones: from the side the order runs from far to near, while from the
  // front the trunk hides the roots of all limbs.
  const order = sideOn ? [far.arm, far.leg, near.leg, trunk, near.arm] : [far.leg, near.leg, far.arm, near.arm, trunk];
  // Puts the lower sole on the grass and then lifts the player by `air`. With soles at 90 and 60
  // and an `air` of 5, the hips end up at y = -95.
  return placed(shift, -Math.max(far.sole, near.sole) - air, 1, ...order, ...card);
}
