import { expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { getAnimationFactor, getThemeSettings } from './settings';

const DEFAULTS = { leaves: true, power: 'normal' };

test.each([
  [undefined, DEFAULTS],
  ['on', DEFAULTS],
  [[], DEFAULTS],
  [{ leaves: null, power: '' }, DEFAULTS],
  [
    { leaves: false, newer: 1 },
    { leaves: false, power: 'normal', newer: 1 },
  ],
])('the stored settings %o become %o', (stored, record) => {
  const { settings } = engine.set(engine.newDb());
  settings.autumn = stored;
  expect(getThemeSettings('autumn', DEFAULTS)).toBe(settings.autumn);
  expect(settings.autumn).toEqual(record);
});

test('an unknown animation power counts as the normal one', () => {
  expect(['off', 'soft', 'constructor'].map((power) => getAnimationFactor(power))).toEqual([0, 0.55, 1]);
});
