/**
 * The falling leaves of the autumn theme. Leaves land on the tab bar or, if it isn't displayed, at the window's lower
 * edge. They lie there for a while and then fade. A tap or a strong gust blows them up again.
 */
import type { Mood } from '../mood/moods';
import type { AutumnWeather } from '../mood/autumn-weather';
import { keepMatching, moveToward, type Air } from '../sky/air';
import { randomBetween, pickRandom, FULL_TURN, type NumberRange } from '../stage/random';
import { isOverGround } from '../sky/page-outlines';

/**
 * The kinds from which each new leaf gets a random one. "maple" is listed twice, so about a third of the leaves are
 * maple leaves.
 */
const KINDS = ['maple', 'maple', 'oak', 'birch', 'aspen', 'willow'] as const;
export type Kind = (typeof KINDS)[number];

const GOLD_COLORS = ['246, 199, 68', '242, 169, 59', '227, 178, 60', '240, 138, 42'] as const;
const LEAF_COLORS = [...GOLD_COLORS, '233, 119, 46', '210, 69, 47', '180, 99, 45'] as const;

export interface Leaf {
  kind: Kind;
  rgb: string;
  size: number;
  x: number;
  y: number;
  vx: number;
  vy: number;
  rot: number;
  spin: number;
  /**
   * The angle in radians by which the leaf has turned about its long axis. The cosine of the angle is the leaf's
   * apparent width, and is negative while the back is visible.
   */
  flip: number;
  flipRate: number;
  sway: number;
  swayRate: number;
  swayReach: number;
  lying: boolean;
  /**
   * `rest` is the number of seconds until a lying leaf begins to fade. `rest0` is the value that `rest` had when the
   * leaf landed.
   */
  rest: number;
  rest0: number;
  alpha: number;
}

export interface AutumnAir extends Air<AutumnWeather> {
  /**
   * Whether the mood "gold" is being previewed. New leaves are then golden at once, although the weather changes only
   * gradually.
   */
  goldPreview: boolean;
}

const MAX_LEAVES = 14;
const REACH = 72;

/**
 * How many leaves fall in each mood and on the splash screen: `gap` is the number of seconds between two groups of
 * leaves, and `count` is the number of leaves in a group.
 */
const LEAF_GROUPS: Record<Mood | 'splash', { gap: NumberRange; count: NumberRange }> = {
  gold: { gap: [1.2, 3], count: [2, 4] },
  sun: { gap: [6, 13], count: [1, 2] },
  clouds: { gap: [5, 12], count: [1, 3] },
  rain: { gap: [9, 18], count: [1, 2] },
  storm: { gap: [6, 12], count: [2, 4] },
  splash: { gap: [0.9, 1.6], count: [1, 1] },
};

function createLeaf({ random, cur, goldPreview, wind, width, height }: AutumnAir, fromAbove: boolean): Leaf {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  const kind = pickRandom(random, KINDS);
  const golden = cur.gold > 0.3 || goldPreview || random() < 0.6;
  const blownIn = !fromAbove && Math.abs(wind) > 90 && random() < 0.6;
  return {
    kind,
    rgb: pickRandom<string>(random, golden ? GOLD_COLORS : LEAF_COLORS),
    size: between(17, 30) * (kind === 'willow' ? 1.05 : 1),
    x: blownIn ? (wind > 0 ? -30 : width + 30) : between(-0.1, 1.1) * width - 0.4 * wind,
    y: blownIn ? between(0.05, 0.5) * height : between(-60, -20),
    vx: 0,
    vy: between(20, 50),
    rot: between(0, FULL_TURN),
    spin: between(-1.4, 1.4),
    flip: between(0, FULL_TURN),
    flipRate: between(1.6, 3.6) * pickRandom(random, [-1, 1]),
    sway: between(0, FULL_TURN),
    swayRate: between(0.9, 1.8),
    swayReach: between(18, 46),
    lying: false,
    rest: 0,
    rest0: 0,
    alpha: 1,
  };
}

export function addLeaves(leaves: Leaf[], air: AutumnAir, count: number, fromAbove = false): void {
  const most = air.fallOn ? Math.min(leaves.length + count, Math.round(MAX_LEAVES * air.animationFactor)) : 0;
  while (leaves.length < most) leaves.push(createLeaf(air, fromAbove));
}

/**
 * Adds a group of leaves if the moment `due` has come, and returns the moment at which the next group is due. If `due`
 * is 0, no group was planned, so only the next one is planned.
 */
export function addFallingLeaves(leaves: Leaf[], air: AutumnAir, due: number, now: number): number {
  if (!air.fallOn || now < due) return due;
  const { gap, count } = LEAF_GROUPS[air.splash ? 'splash' : air.mood];
  if (due) addLeaves(leaves, air, Math.floor(randomBetween(air.random, count[0], count[1] + 1)));
  return now + (1000 * randomBetween(air.random, ...gap)) / Math.sqrt(air.animationFactor);
}

function fly(leaf: Leaf, { wind, cur }: AutumnAir, dt: number): void {
  leaf.flip += leaf.flipRate * dt;
  leaf.sway += leaf.swayRate * dt;
  // A leaf that lies flat in the air falls slowly, an upright one falls fast, and a wet one is heavier.
  const sailing = 1 - 0.27 * Math.abs(Math.cos(leaf.flip));
  leaf.vy = moveToward(leaf.vy, (34 + 1.5 * leaf.size) * sailing * (1 + 0.6 * cur.rain), 1.8 * dt);
  leaf.vx = moveToward(leaf.vx, 0.85 * wind + leaf.swayReach * Math.cos(leaf.sway), 1.3 * dt);
  leaf.x += leaf.vx * dt;
  leaf.y += leaf.vy * dt;
  leaf.rot += (leaf.spin + 0.7 * Math.cos(leaf.sway)) * dt;
}

function lie(leaf: Leaf, { random, ground, gust }: AutumnAir, dt: number): void {
  leaf.rest -= dt;
  leaf.rot = moveToward(leaf.rot, Math.round(leaf.rot / Math.PI) * Math.PI + 0.35 * Math.sin(leaf.sway), 2 * dt);
  leaf.y = Math.min(leaf.y, ground - 0.16 * leaf.size);
  if (Math.abs(gust) > 120 && random() < 1.6 * dt)
    Object.assign(leaf, {
      lying: false,
      vx: 1.2 * gust,
      vy: -randomBetween(random, 40, 110),
      spin: randomBetween(random, -6, 6),
    });
  else if (leaf.rest < 0) leaf.alpha -= dt / 1.4;
}

/**
 * Moves all leaves by `dt` seconds and removes those that have faded or left the window. Returns how many have just
 * landed.
 */
export function stepLeaves(leaves: Leaf[], air: AutumnAir, dt: number): number {
  const { random, ground, width, height } = air;
  let landed = 0;
  keepMatching(leaves, (leaf) => {
    if (leaf.lying) {
      lie(leaf, air, dt);
      return leaf.alpha > 0;
    }
    fly(leaf, air, dt);
    // Only a falling leaf can land, because a leaf that was just blown up is still near the ground.
    if (!air.splash && leaf.vy > 0 && leaf.y >= ground - 0.28 * leaf.size && isOverGround(air, leaf.x)) {
      const rest = randomBetween(random, 5, 11);
      Object.assign(leaf, {
        lying: true,
        rest,
        rest0: rest,
        y: ground - leaf.size * randomBetween(random, 0.18, 0.34),
      });
      landed++;
    }
    return leaf.y <= height + 50 && leaf.x >= -90 && leaf.x <= width + 90;
  });
  return landed;
}

/** Blows away the leaves near the point that the user has pressed. Returns whether there were any. */
export function blowLeavesAway(leaves: Leaf[], { random }: Air, x: number, y: number): boolean {
  const near = leaves.filter((leaf) => Math.hypot(leaf.x - x, leaf.y - y) < REACH);
  for (const leaf of near) {
    const distance = Math.hypot(leaf.x - x, leaf.y - y) || 1;
    const force = (REACH - distance) / REACH;
    // A lying leaf still has the speed at which it landed, so its vertical speed is reset.
    if (leaf.lying) Object.assign(leaf, { lying: false, alpha: 1, vy: 0 });
    leaf.vx += (300 * force * (leaf.x - x)) / distance + randomBetween(random, -40, 40);
    leaf.vy += (160 * force * (leaf.y - y)) / distance - 170 * force;
    leaf.spin += force * randomBetween(random, -9, 9);
    leaf.flipRate *= 1.6;
  }
  return near.length > 0;
}

/**
 * Returns whether the leaf has to be drawn again in the next frame, because it is in the air, has just landed or is
 * fading.
 */
export const isLeafMoving = ({ lying, rest, rest0 }: Leaf): boolean => !lying || rest < 0 || rest0 - rest < 1.2;
