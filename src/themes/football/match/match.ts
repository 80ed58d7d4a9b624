/** The match: one play at a time, of the kind that fits the mood, with a pause after each. */
import type { Mood } from '../../mood/moods';
import { randomBetween, type Random, type NumberRange } from '../../stage/random';
import { getRedCardHeight, isBallInNet, isPlayOver, createPlay, type Play, type PlayKind } from './plays';

export interface Match {
  play: Play | null;
  /** When the next play begins, in milliseconds. Null if no play is planned. */
  nextAt: number | null;
  /**
   * The celebration after a goal, or null if there is none. `left` is its remaining time in seconds, and `conceded` is
   * true if the other side has scored.
   */
  celebration: { left: number; conceded: boolean } | null;
  /** How strongly the red card glows, from 0 to 1. */
  glow: number;
}

/**
 * The input for one step of the simulation. `dt` is the length of the step in seconds, and `now` is the current time in
 * milliseconds. `count` is called for each event.
 */
export interface StepInput {
  dt: number;
  now: number;
  mood: Mood;
  power: number;
  random: Random;
  count(what: PlayKind | 'bursts' | 'flashes' | 'bolts'): void;
}

const PLAYED: Record<Mood, PlayKind | null> = {
  gold: 'goal',
  sun: 'shot',
  clouds: null,
  rain: 'concede',
  storm: 'card',
};
const FIRST_PAUSE: NumberRange = [1200, 3000];
const PAUSES: Record<Mood, NumberRange> = {
  gold: [9000, 15_000],
  sun: [7000, 12_000],
  clouds: [7000, 12_000],
  rain: [9000, 14_000],
  storm: [6000, 10_000],
};

export const createMatch = (): Match => ({ play: null, nextAt: null, celebration: null, glow: 0 });

/**
 * Adapts the match to a new mood. Returns true if the portfolio rises; the current play and celebration then continue.
 * Otherwise the play ends at once, and so does the celebration of a goal by the home side.
 */
export function adaptMatchToMood(match: Match, mood: Mood): boolean {
  match.nextAt = null;
  if (mood === 'gold' || mood === 'sun') return true;
  match.play = null;
  if (!match.celebration?.conceded) match.celebration = null;
  return false;
}

export function startPlay(match: Match, kind: PlayKind, { random, count }: Pick<StepInput, 'random' | 'count'>): void {
  match.play = createPlay(kind, random);
  match.nextAt = null;
  count(kind);
}

function schedule(match: Match, moment: StepInput): void {
  const kind = PLAYED[moment.mood];
  if (!kind || !moment.power) {
    match.nextAt = null;
    return;
  }
  match.nextAt ??= moment.now + randomBetween(moment.random, ...FIRST_PAUSE);
  if (moment.now >= match.nextAt) startPlay(match, kind, moment);
}

/** Advances the match by one step. Returns whether the home side has just scored. */
export function stepMatch(match: Match, moment: StepInput): boolean {
  const { dt, now, mood, power, random } = moment;
  if (match.celebration && (match.celebration.left -= dt) <= 0) match.celebration = null;
  match.glow = Math.max(0, match.glow - 2 * dt);
  if (!match.play) schedule(match, moment);
  const { play } = match;
  if (!play) return false;

  play.t += dt;
  const raised = getRedCardHeight(play);
  if (raised) match.glow = (0.6 + 0.4 * Math.sin(6 * play.t)) * raised;
  if (isPlayOver(play)) {
    match.play = null;
    match.nextAt = now + randomBetween(random, ...PAUSES[mood]) / Math.max(0.6, power);
  }
  if (play.scored || !isBallInNet(play)) return false;
  play.scored = true;
  const conceded = play.kind === 'concede';
  match.celebration = { left: conceded ? 5 : 7.5, conceded };
  return !conceded;
}
