import { describe, expect, test } from 'vitest';
import { getAutumnWeather } from '../mood/autumn-weather';
import { runSteps, createStillAir } from '../sky/still-air-fixture';
import {
  addLeaves,
  blowLeavesAway,
  addFallingLeaves,
  isLeafMoving,
  stepLeaves,
  type AutumnAir,
  type Leaf,
} from './leaves';
import { getFlashBrightness, stepLightning, type Lightning } from './lightning';
import { stepRain, type Rain } from './rain';
import { getFrameRate } from './season';

const autumn = (mood: string, changes: Partial<AutumnAir> = {}): AutumnAir => ({
  ...createStillAir(getAutumnWeather(mood, mood === 'storm' ? -0.06 : 0)),
  goldPreview: false,
  ...changes,
});

/** Returns a list with one leaf, which falls from just above the height of the tab bar without swaying. */
function overTheBar(air: AutumnAir, x = 200): [Leaf] {
  const leaves: Leaf[] = [];
  addLeaves(leaves, air, 1);
  return [{ ...(leaves[0] as Leaf), x, y: 700, swayReach: 0 }];
}

function lying(air: AutumnAir): [Leaf] {
  const leaves = overTheBar(air);
  runSteps(3, (dt) => stepLeaves(leaves, air, dt));
  return leaves;
}

describe('leaves', () => {
  test('a leaf lands, lies still, fades and disappears', () => {
    const air = autumn('clouds');
    const leaves = lying(air);
    const [leaf] = leaves;
    expect([leaf.lying, isLeafMoving(leaf)]).toEqual([true, false]);
    expect(air.ground - leaf.y).toBeLessThan(0.35 * leaf.size);
    runSteps(leaf.rest + 0.7, (dt) => stepLeaves(leaves, air, dt));
    expect(leaf.alpha).toBeCloseTo(0.5, 1);
    runSteps(0.9, (dt) => stepLeaves(leaves, air, dt));
    expect(leaves).toEqual([]);
  });

  test.each([
    ['beside the bar', {}, 5],
    ['over the splash', { splash: true }, 200],
  ])('a leaf %s falls without landing', (_, changes, x) => {
    const air = autumn('clouds', changes);
    const leaves = overTheBar(air, x);
    let landed = 0;
    runSteps(5, (dt) => (landed += stepLeaves(leaves, air, dt)));
    expect([landed, leaves]).toEqual([0, []]);
  });

  test('a press near a lying leaf blows it up, and a press far away does nothing', () => {
    const air = autumn('clouds');
    const leaves = lying(air);
    const [leaf] = leaves;
    const { x, y } = leaf;
    expect(blowLeavesAway(leaves, air, x + 72, y)).toBe(false);
    expect(blowLeavesAway(leaves, air, x + 40, y)).toBe(true);
    runSteps(0.3, (dt) => stepLeaves(leaves, air, dt));
    expect([leaf.lying, leaf.x < x - 15, leaf.y < y - 5]).toEqual([false, true, true]);
  });

  test('a strong gust lifts a lying leaf off the tab bar', () => {
    const air = autumn('clouds');
    const leaves = lying(air);
    runSteps(4, (dt) => (stepLeaves(leaves, { ...air, gust: 200 }, dt), !leaves[0].lying));
    stepLeaves(leaves, air, 1 / 60);
    expect(leaves[0].lying).toBe(false);
  });

  test.each([
    [{ animationFactor: 0.55 }, 8],
    [{ animationFactor: 1.6 }, 22],
    [{ fallOn: false }, 0],
  ])('with %o a minute of the mood "gold" brings %d leaves', (changes, most) => {
    const air = autumn('gold', { mood: 'gold', ...changes });
    const leaves: Leaf[] = [];
    let due = addFallingLeaves(leaves, air, 0, 1000);
    expect(leaves).toEqual([]);
    runSteps(60, (_, now) => (due = addFallingLeaves(leaves, air, due, now)));
    expect(leaves).toHaveLength(most);
  });
});

test('rain starts all over the window, splashes on the tab bar, and ends drop by drop', () => {
  const air = autumn('storm');
  const rain: Rain = { far: [], near: [], droplets: [] };
  stepRain(rain, air, 0.016);
  expect([rain.far.length, rain.near.length]).toEqual([110, 24]);
  expect(rain.far.filter(({ y }) => y > 100).length).toBeGreaterThan(40);
  runSteps(2, (dt) => (stepRain(rain, air, dt), rain.droplets.length > 0));
  expect(rain.droplets[0]?.y).toBe(air.ground - 1);
  air.cur.rain = 0;
  stepRain(rain, air, 0.016);
  expect(rain.far.length).toBeGreaterThan(100);
  runSteps(2, (dt) => stepRain(rain, air, dt));
  expect(rain).toEqual({ far: [], near: [], droplets: [] });
});

test('lightning strikes some seconds after a storm begins, and the last flash is shown to its end when the storm has passed', () => {
  const air = autumn('storm');
  const lightning: Lightning = { bolt: null, next: 0 };
  runSteps(5, (_, now) => stepLightning(lightning, air, now));
  const { bolt } = lightning;
  const struck = bolt?.t0 ?? 0;
  expect(struck).toBeGreaterThan(2500);
  expect(bolt?.main).toHaveLength(129);
  expect([0, 100, 150, 450, 720].map((ms) => getFlashBrightness(bolt, struck + ms))).toEqual([1, 0.25, 0.8, 0.4, 0]);
  air.cur.storm = 0;
  stepLightning(lightning, air, struck + 700);
  expect(lightning).toEqual({ bolt, next: 0 });
  stepLightning(lightning, air, struck + 800);
  expect(lightning.bolt).toBeNull();
});

test.each([
  ['an empty day sleeps', 'none', {}, 0, 0],
  ['stars twinkle', 'none', {}, 1, 6],
  ['clouds drift', 'clouds', {}, 1, 10],
  ['a storm', 'storm', {}, 0, 30],
  ['a storm at full power', 'storm', { animationFactor: 1.6 }, 0, 50],
  ['a soft splash', 'none', { animationFactor: 0.55, splash: true }, 0, 24],
])('the frame rate: %s', (_, mood, changes, night, rate) => {
  expect(getFrameRate(autumn(mood, changes), night, { leaves: [], bolt: false, droplets: false })).toBe(rate);
});
