/**
 * The four kinds of play in the match. The positions of the ball and the players are in metres, and are calculated only
 * from the play's data and the time since it began.
 */
import { clamp } from '../../../foundation/helpers';
import { lerp } from '../../scene/colours';
import type { Point3D } from '../../scene/projection';
import { randomBetween, type Random } from '../../stage/random';
import type { Bulge } from '../stadium/goal';

export type PlayKind = 'goal' | 'concede' | 'shot' | 'card';

export interface Play {
  kind: PlayKind;
  /**
   * `t` is the number of seconds since the play began. `dur` is the number of seconds for which the ball flies to the
   * goal or, if a red card is shown, the duration of the whole play.
   */
  t: number;
  dur: number;
  from: Point3D;
  to: Point3D;
  /** −1 or 1: the side to which the ball flies and the keeper dives, or the direction in which the referee runs. */
  side: number;
  save: boolean;
  scored: boolean;
}

export interface Ball {
  at: Point3D;
  spin: number;
}

export interface Player {
  kit: 'home' | 'away' | 'keeper' | 'ref';
  /** Together with `kit`, the name of the player's picture. */
  pose: string;
  x: number;
  z: number;
  mirrored?: boolean;
  scale?: number;
  /**
   * How far the player leans, in radians. Needed only for the plain figure that replaces a missing picture, because in
   * the pictures the player already leans.
   */
  lean?: number;
}

export const BALL_REST_HEIGHT = 0.11;
const RUN_UP = 1.4;
const AFTERMATH = 2.4;
const CARD_UP = 1.8;

export const clampToUnit = (share: number): number => clamp(share, 0, 1);
export const easeInOut = (share: number): number => share * share * (3 - 2 * share);

export function createPlay(kind: PlayKind, random: Random): Play {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  const side = random() < 0.5 ? -1 : 1;
  const begun = { kind, side, t: 0, save: false, scored: false };
  if (kind === 'card') return { ...begun, dur: 6.5, from: [side * -14, 0, 26], to: [side * -2.2, 0, 18.5] };
  if (kind !== 'shot')
    return {
      ...begun,
      dur: 1,
      from: [between(-9, 9), 0, between(15, 19)],
      to: [side * between(2.2, 3.1), between(1.3, 2.15), -1.25],
    };
  const save = random() < 0.55;
  const to: Point3D = save
    ? [side * between(0.6, 1.4), between(0.6, 1.4), 0.4]
    : [side * between(4.2, 5.5), between(0.4, 2.8), -1];
  return { ...begun, save, dur: 1.1, from: [between(-12, 12), 0, between(18, 24)], to };
}

/** Returns the seconds since the ball reached the goal; negative before that. */
const sinceArrival = ({ t, dur }: Play): number => t - RUN_UP - dur;
const strikeShare = ({ t, dur }: Play): number => clampToUnit((t - RUN_UP) / dur);

export const isBallInNet = (play: Play): boolean =>
  (play.kind === 'goal' || play.kind === 'concede') && sinceArrival(play) > 0;
export const isPlayOver = (play: Play): boolean =>
  play.kind === 'card' ? play.t > play.dur : sinceArrival(play) > AFTERMATH;

/** Returns the ball's place on the pitch while the striker runs with it, and then the place from which he shoots. */
function dribbled({ t, from: [x, , z], side }: Play): [x: number, z: number] {
  const left = 1 - clampToUnit(t / RUN_UP);
  return [x - 2 * side * left, z + 9 * left];
}

export function getBall(play: Play): Ball {
  const { t, from, to, kind, save } = play;
  if (t < RUN_UP) {
    const [x, z] = dribbled(play);
    return { at: [x, BALL_REST_HEIGHT + 0.12 * Math.abs(Math.sin((3 * Math.PI * t) / RUN_UP)), z], spin: 8 * t };
  }
  const k = strikeShare(play);
  const after = sinceArrival(play);
  const spin = 10 * t;
  const [x, y, z] = to;
  if (after < 0)
    return {
      at: [lerp(from[0], x, k), lerp(BALL_REST_HEIGHT, y, k) + 1.4 * Math.sin(Math.PI * k), lerp(from[2], z, k)],
      spin,
    };
  if (save) return { at: [x, Math.max(0.6, y), z], spin };
  if (kind === 'shot') return { at: [x, Math.max(BALL_REST_HEIGHT, y - 6 * after), z - 4 * after], spin };
  return { at: [x, Math.max(BALL_REST_HEIGHT, y - 5 * after ** 2), z - Math.min(0.5, 1.5 * after)], spin };
}

export function getNetBulge(play: Play): Bulge | null {
  if (!isBallInNet(play)) return null;
  const after = sinceArrival(play);
  return { x: play.to[0], y: play.to[1], depth: Math.max(0, 1 - 1.6 * after) * Math.min(1, 8 * after + 0.3) };
}

const running = (t: number, stepsPerSecond = 9): string => `run${Math.floor(t * stepsPerSecond) % 6}`;

/**
 * Returns the keeper's position and picture. When a goal is scored, he starts a little on the wrong side and doesn't
 * reach the ball.
 */
function keeper(play: Play): Player {
  const { kind, side, to } = play;
  const dived = clampToUnit((strikeShare(play) - 0.25) / 0.55);
  const x = side * (kind === 'shot' ? dived * (Math.abs(to[0]) + 0.1) : dived * 1.4 - 0.4);
  const pose = dived ? `dive${Math.min(2, Math.floor(3 * dived))}` : 'ready';
  return { kit: 'keeper', pose, x, z: 0.6, mirrored: dived > 0 && side < 0, lean: dived * side };
}

function striker(play: Play): Player {
  const { t, kind } = play;
  const [x, z] = dribbled(play);
  const cheered = isBallInNet(play) ? sinceArrival(play) - 0.4 : 0;
  const pose = cheered > 0 ? `cheer${Math.floor(4 * t) % 2}` : t < RUN_UP + 0.25 ? running(t) : 'run2';
  return { kit: kind === 'concede' ? 'away' : 'home', pose, x: x - 0.9, z: z + 0.9 + clamp(2.2 * cheered, 0, 3) };
}

/** Returns how far the referee has raised the red card, from 0 to 1. */
export const getRedCardHeight = ({ kind, t, dur }: Play): number =>
  kind === 'card' && t < dur - 1 ? clampToUnit((t - CARD_UP) / 0.4) : 0;

function referee(play: Play): Player {
  const { t, from, to, side } = play;
  const come = easeInOut(clampToUnit(t / 1.6));
  const raised = getRedCardHeight(play);
  const pose = raised ? `card${Math.round(raised)}` : running(t, 10);
  const [x, z] = [lerp(from[0], to[0], come), lerp(from[2], to[2], come)];
  return { kit: 'ref', pose, x, z, mirrored: !raised && side === 1, scale: 1.08 };
}

function sentOff({ t, to: [x, , z], side }: Play): Player[] {
  const walked = 0.9 * (t - 2.4);
  return walked < 0 ? [] : [{ kit: 'home', pose: running(t, 3), x: x + side * (3 + 0.4 * walked), z: z - 2 - walked }];
}

/** Returns the players and the referee of a play. The farthest comes first, because they are drawn in this order. */
export const listPlayers = (play: Play): Player[] =>
  play.kind === 'card' ? [...sentOff(play), referee(play)] : [keeper(play), striker(play)];
