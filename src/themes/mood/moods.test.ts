/*
 * Checks how a day's change becomes a mood, and how moods and their thresholds then give the
 * autumn weather and the range texts.
 */
import { expect, test } from 'vitest';
import { getMoodOfChange, getTypicalChange, type Mood } from './moods';
import { describeMoodRange } from './range-text';
import { getAutumnWeather } from './autumn-weather';

// The normal hysteresis band is 0.15 × 0.01 = 0.0015: after "clouds", 0.011 − 0.0015 is still
// below 0.01, but 0.012 − 0.0015 passes it.
test.each<[number | null, Mood | null, Mood]>([
  [null, 'gold', 'clouds'],
  [Infinity, 'gold', 'clouds'],
  [0.04, null, 'gold'],
  [0.01, null, 'sun'],
  [0.0099, null, 'clouds'],
  [-0.01, null, 'rain'],
  [-0.04, null, 'storm'],
  [0.011, 'clouds', 'clouds'],
  [0.012, 'clouds', 'sun'],
  [0.0386, 'gold', 'gold'],
  [-0.0384, 'storm', 'rain'],
  [-0.05, 'sun', 'storm'],
])('a day’s change of %s after the mood "%s" gives the mood "%s"', (ret, shown, mood) => {
  expect(getMoodOfChange(ret, 'normal', shown)).toBe(mood);
});

test('an unknown sensitivity counts as the normal one', () => {
  // Plain objects inherit `constructor`, so this name would find a wrong value if the lookup
  // didn't use a Map.
  expect(['high', 'low', 'constructor'].map((sens) => getMoodOfChange(-0.03, sens))).toEqual(['storm', 'rain', 'rain']);
  expect(getMoodOfChange(0.01, 'constructor')).toBe('sun');
});

test('the weather of a mood gets stronger with the day’s change, up to a limit', () => {
  // The typical fall, 0.025, lies halfway between 0.01 and 0.04, so the wind is 34 + 50 × 0.5.
  expect(getAutumnWeather('rain', getTypicalChange('rain')).wind).toBeCloseTo(59);
  expect(getAutumnWeather('clouds', 0.005).dark).toBeCloseTo(0.225);
  // The depth, (0.2 − 0.04) / 0.04 = 4, is clamped to 1.
  expect(getAutumnWeather('storm', -0.2)).toMatchObject({ storm: 1, wind: 170 });
  expect(getAutumnWeather('none')).toMatchObject({ cloud: 0, wind: 16 });
});

test('a range of percentages has a decimal only where it needs one', () => {
  expect(describeMoodRange('sun', 'high')).toBe('от +0,5% до +3%');
  expect(describeMoodRange('storm', 'low')).toBe('ниже −7%');
});
