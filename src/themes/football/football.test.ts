/*
 * Simulates the football match without drawing anything, and checks its plays, celebrations and
 * weather along with the camera and the time of day. Most tests of the match build a quiet
 * stadium, advance it in small fixed steps and then read either its state or a log of event times.
 * Random numbers come from seeded generators, so each run repeats the same match. The tests of
 * single plays skip the simulation and evaluate a play directly at chosen times.
 */
import { describe, expect, test } from 'vitest';
import type { Mood } from '../mood/moods';
import { createSeededRandom } from '../scene/seeded-random';
import { projectPoint, createStadiumCamera } from './camera';
import { createQuietStadium, getWantedFrameRate } from './life';
import { getMatchTime } from './match-time';
import { startCelebration, listVisibleHeads, endCelebration, stepFans } from './match/fans';
import { type StepInput, startPlay, stepMatch, adaptMatchToMood } from './match/match';
import { getBall, getNetBulge, createPlay, listPlayers } from './match/plays';
import { STADIUM_PICTURES } from './pictures';
import { GOAL } from './stadium/site';
import { stepDownpour } from './weather';

/**
 * With the card's edge at 370, the camera's target lies at y = 330 and x = 0.6 × 1440 = 864.
 */
const camera = createStadiumCamera(1440, 900, 370);
const stands = { camera, heads: listVisibleHeads(camera) };
/**
 * The length of a step in seconds, so 50 steps make one second.
 */
const DT = 0.02;

/**
 * Creates a simulated match. `run` advances the match by some seconds, and `log` contains the times of its events in
 * seconds, by kind of event.
 */
function stadium(mood: Mood, power = 1) {
  const life = createQuietStadium(mood);
  const log: Record<string, number[]> = {};
  // An event that hasn't happened has no entry at all, rather than an empty list. Several tests
  // rely on this `undefined`.
  const count = (what: string): void => void (log[what] ??= []).push(moment.now / 1000);
  // All steps share this one object, so a test can change `moment.mood` between two runs and the
  // next step sees it.
  const moment: StepInput = { dt: DT, now: 0, mood, power, random: createSeededRandom(7), count };
  function run(seconds: number, each?: () => void): void {
    for (let steps = Math.round(seconds / DT); steps > 0; steps--) {
      // `now` is in milliseconds, but `dt` is in seconds.
      moment.now += 1000 * DT;
      // The match moves before the fans, so a celebration that begins in this step already reaches
      // the fans in the same step.
      if (stepMatch(life.match, moment)) startCelebration(life.fans, camera, moment);
      stepFans(life.fans, life.match, stands, moment);
      stepDownpour(life.downpour, life.weather, camera, moment);
      each?.();
    }
  }
  return { life, log, moment, run };
}

/**
 * Returns the differences between neighbours: [3, 5, 9] gives [2, 4]. A missing list or a single
 * moment gives an empty list, which `expectWithin` rejects.
 */
const gaps = (moments: number[] = []): number[] => moments.slice(1).map((at, n) => at - (moments[n] ?? 0));

/**
 * Checks the smallest and the largest value. For an empty list these are Infinity and -Infinity,
 * which would pass both limits, so the last line is what makes an empty list fail.
 */
function expectWithin(values: readonly number[], low: number, high: number): void {
  expect(Math.min(...values)).toBeGreaterThanOrEqual(low);
  expect(Math.max(...values)).toBeLessThanOrEqual(high);
  expect(values).not.toEqual([]);
}

describe('the match', () => {
  // After the play's name come its length and the shortest and longest pause after it, in seconds.
  // In the first row, goals must therefore follow each other after 13.75 to 19.85 seconds,
  // including the tolerance of 0.05.
  test.each([
    ['gold', 1, 'goal', 4.8, 9, 15],
    ['gold', 1.6, 'goal', 4.8, 5.6, 9.4],
    ['sun', 1, 'shot', 4.9, 7, 12],
    ['rain', 0.5, 'concede', 4.8, 15, 23.4],
    ['storm', 1, 'card', 6.5, 6, 10],
  ] as const)(
    'the mood "%s" at a power of %d repeats the play "%s" at intervals',
    (mood, power, kind, length, least, most) => {
      const { log, run } = stadium(mood, power);
      run(120);
      // The mood's own play must have happened, and none of the other three.
      expect(['goal', 'shot', 'concede', 'card'].filter((each) => log[each])).toEqual([kind]);
      expectWithin(log[kind]?.slice(0, 1) ?? [], 1.2, 3.05);
      expectWithin(gaps(log[kind]), length + least - 0.05, length + most + 0.05);
    },
  );

  test('a change to the mood "storm" ends the celebration of a goal at once, and a card follows', () => {
    const { life, log, moment, run } = stadium('gold');
    // Advances by single steps, to stop right at the start of the celebration.
    while (!life.match.celebration) run(DT);
    // The match and its fans are separate states: adapting the match clears its celebration, and a
    // falsy result tells the caller to end the fans' part too.
    if (!adaptMatchToMood(life.match, 'storm')) endCelebration(life.fans);
    moment.mood = 'storm';
    expect(life.match.celebration).toBeNull();
    const turned = moment.now / 1000;
    run(1.5);
    // A whole celebration of our goal has three bursts, so a count of one shows that no further
    // rockets went off after the change.
    expect([life.fans.confetti, life.fans.wave, log['bursts']?.length]).toEqual([[], null, 1]);
    run(2.5);
    // If no card came, Infinity makes the comparison fail.
    expect((log['card']?.[0] ?? Infinity) - turned).toBeLessThan(3.1);
  });

  test('the mood "clouds" has no plays and needs no frames', () => {
    const { life, log, run } = stadium('clouds');
    run(60);
    expect([log, life.match.nextAt, getWantedFrameRate(life, 'clouds', 1, true)]).toEqual([{}, null, 0]);
  });

  test('our goal is celebrated with a wave, three rockets and confetti, but the opponents’ goal isn’t', () => {
    // The mood "clouds" starts no plays of its own, so everything seen here comes from the play
    // started by hand. The celebration hasn't begun after 2.3 seconds but is running after 3.8.
    const after = (['goal', 'concede'] as const).map((kind) => {
      const { life, log, moment, run } = stadium('clouds');
      startPlay(life.match, kind, moment);
      run(2.3);
      expect(life.match.celebration).toBeNull();
      run(1.5);
      const seen = [life.match.celebration?.conceded, life.fans.wave !== null, log['bursts'], life.fans.confetti];
      run(12);
      // Twelve seconds later, the whole state must equal a fresh one, so nothing of the play or
      // the celebration may be left behind.
      expect(life).toEqual(createQuietStadium('clouds'));
      // Lists are compared by length. Without rockets, `bursts` was never logged and stays
      // undefined.
      return seen.map((each) => (Array.isArray(each) ? each.length : each));
    });
    expect(after).toEqual([
      [false, true, 3, 70],
      [true, false, undefined, 0],
    ]);
  });

  test('an attack goes on when the mood changes to another good one, and ends when it changes to a bad one', () => {
    const { life, moment } = stadium('gold');
    startPlay(life.match, 'goal', moment);
    adaptMatchToMood(life.match, 'sun');
    expect(life.match.play).not.toBeNull();
    adaptMatchToMood(life.match, 'rain');
    expect(life.match.play).toBeNull();
  });

  test('the animation loop never stops while fireworks, confetti or a wave are visible', () => {
    const { life, run } = stadium('gold');
    const frozen: number[] = [];
    run(60, () => {
      const { flashes, sparks, confetti, rockets, wave } = life.fans;
      // Counts what is still visible at each step at which the loop would stop. The set must be
      // exactly {0}, so the test also fails if the loop never gets a chance to stop.
      if (!getWantedFrameRate(life, 'gold', 1, true))
        frozen.push(flashes.length + sparks.length + confetti.length + rockets.length + Number(wave !== null));
    });
    expect(new Set(frozen)).toEqual(new Set([0]));
  });

  test('a storm limits the number of its drops and splashes, and has lightning every few seconds', () => {
    const { life, log, run } = stadium('storm', 1.6);
    const splashes: number[] = [];
    run(60, () => splashes.push(life.downpour.splashes.length));
    expect(life.downpour.drops).toHaveLength(806);
    // The first 50 samples, one second of rain, are left out, because the lower limit requires at
    // least one splash.
    expectWithin(splashes.slice(50), 1, 120);
    expectWithin(gaps(log['bolts']), 3.1, 7.2);
  });
});

describe('a play', () => {
  const random = createSeededRandom(3);
  const plays = (['goal', 'concede', 'shot', 'card'] as const).flatMap((kind) =>
    Array.from({ length: 20 }, () => createPlay(kind, random)),
  );
  // From 0 to 4.88 seconds.
  const times = Array.from({ length: 245 }, (_, step) => step * DT);

  test('uses only poses that exist as sprites, and its ball never jumps', () => {
    // Each play is copied with another `t`, so one play can be examined at every time without
    // being changed.
    const cells = plays.flatMap((play) => times.flatMap((t) => listPlayers({ ...play, t })));
    // Comparing the filtered list with an empty one makes a failure show which poses are missing.
    expect(cells.filter(({ kit, pose }) => !STADIUM_PICTURES.sprites[`${kit}-${pose}`])).toEqual([]);
    for (const play of plays.filter(({ kind }) => kind !== 'card')) {
      const path = times.map((t) => getBall({ ...play, t }).at);
      // The ball may move by at most half a metre along each axis in one step, which is 25 metres
      // per second.
      for (const axis of [0, 1, 2]) expectWithin(gaps(path.map((at) => at[axis] ?? 0)), -0.5, 0.5);
    }
  });

  test('ends with the ball in the net, in the goalkeeper’s hands, or wide of the post', () => {
    for (const play of plays.filter(({ kind }) => kind !== 'card')) {
      const onLoaded = { ...play, t: 1.5 + play.dur };
      const [x, , z] = getBall(onLoaded).at;
      // The first player in the list is taken as the goalkeeper. A positive z is in front of the
      // goal line and a negative one behind it.
      const caught = Math.abs(x - (listPlayers(onLoaded)[0]?.x ?? 0)) < 0.2 && z > 0;
      const inNet = Math.abs(x) < GOAL.half && z < 0;
      const scores = play.kind !== 'shot';
      // Goals of either side must end in the net and make it bulge, and shots must do neither. In
      // every play, `save` must agree with whether the ball is at the goalkeeper.
      expect([inNet, getNetBulge(onLoaded) !== null, caught]).toEqual([scores, scores, play.save]);
    }
  });
});

test.each([
  [390, 844, 340],
  [844, 390, null],
  [1000, 1400, 330],
  [3440, 1440, 420],
])(
  'the stadium covers a window of %d × %d, and the goal stands at the bottom of the first card',
  (width, height, card) => {
    const placed = createStadiumCamera(width, height, card);
    const { gx, gy, f } = placed;
    const [left, top, right, bottom] = STADIUM_PICTURES.view;
    // How far each edge of the picture lies inside the window: a positive number would be an
    // uncovered strip. An edge may meet the window's exactly, so the check allows for rounding.
    const uncovered = [gx + left * f, gy + top * f, width - gx - right * f, height - gy - bottom * f];
    expect(Math.max(...uncovered)).toBeLessThan(1e-6);
    // The origin of the stadium's coordinates must appear between 30 pixels above the card's edge
    // and 15 below it. The row without a card checks just the covering.
    if (card) expectWithin([projectPoint(placed, [0, 0, 0])[1] - card], -30, 15);
  },
);

// Light mode turns the automatic choice into day even at 23 o'clock, but a chosen time wins over
// it. The name "constructor" is inherited by ordinary objects, so the last row checks that an
// unknown choice acts like "auto" and isn't found by accident in a lookup.
test.each([
  ['auto', false, 7, 'night'],
  ['auto', false, 8, 'day'],
  ['auto', false, 17, 'evening'],
  ['auto', false, 20, 'night'],
  ['auto', true, 23, 'day'],
  ['night', true, 12, 'night'],
  ['constructor', false, 18, 'evening'],
])('the time "%s" (light mode: %s) at %d o’clock is %s', (chosen, light, hour, time) => {
  expect(getMatchTime(chosen, light, new Date(2026, 5, 1, hour).getTime())).toBe(time);
});
