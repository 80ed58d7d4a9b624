import { afterEach, beforeEach, expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import '../pf';
import { QZ } from '../../foundation/qz';
import { state } from '../state';
import { getMessageIfSeasonChanged } from './season';
import { introduceNewThemes } from './new-themes';
import { getChosenSkin, isOutOfSeasonSkin, getActiveSkin, listAvailableSkins } from './skins';

type Conditions = NonNullable<typeof QZ.cond>;

/**
 * Creates the conditions that the server's owner sets: the current season, and the themes that users can't choose
 * (`closed`).
 */
function conditions(season: string, closed: readonly string[] = []): Conditions {
  return {
    season: () => season,
    seasonal: (id) => ['autumn', 'winter', 'spring', 'summer'].includes(id),
    skinOpen: (id) => !closed.includes(id),
    skinVisible: (id) => !closed.includes(id),
  } as Conditions;
}

const settings = () => {
  const doc = engine.get();
  if (!doc) throw new Error('no diary');
  return doc.settings;
};

beforeEach(() => {
  engine.set(engine.newDb());
  Object.assign(state, { spbIntro: false, fbIntro: false, wsIntro: false });
});
afterEach(() => {
  delete QZ.cond;
});

test('the seasonal theme follows the season, and a closed theme is replaced by the standard one', () => {
  settings().skin = 'winter';
  expect([getChosenSkin().id, getActiveSkin().id, isOutOfSeasonSkin('spring')]).toEqual(['winter', 'winter', false]);

  QZ.cond = conditions('spring');
  expect([getChosenSkin().id, getActiveSkin().id, settings().skin]).toEqual(['spring', 'spring', 'winter']);
  expect(listAvailableSkins().map(({ id }) => id)).toEqual(['spb', 'spring', 'standard', 'football', 'wallst']);

  QZ.cond = conditions('spring', ['spring', 'football']);
  expect([getChosenSkin().id, getActiveSkin().id]).toEqual(['spring', 'standard']);
  expect(listAvailableSkins().map(({ id }) => id)).toEqual(['spb', 'standard', 'wallst']);

  settings().skin = 'constructor';
  expect(getActiveSkin().id).toBe('spb');
});

/**
 * Returns the message about a new season that the user gets, or null if there is none. `closed` lists the themes that
 * users can't choose.
 */
function hears(season: string, closed?: string[]): string | null {
  QZ.cond = conditions(season, closed);
  return getMessageIfSeasonChanged();
}

test('a user of the seasonal theme is told once when the season changes', () => {
  settings().skin = 'autumn';
  expect(hears('autumn')).toBeNull();
  expect(hears('winter')).toBe('Пришла зима: осенняя тема сменилась зимней');
  expect(hears('winter')).toBeNull();
  expect(hears('spring', ['spring'])).toBeNull();
  expect(hears('summer')).toBe('Пришло лето: сезонная тема сменилась летней');
  settings().skin = 'spb';
  expect(hears('autumn')).toBeNull();
  expect(settings().seasonSeen).toBe('autumn');
});

test('a new diary has the Petersburg theme without an introduction, and a diary with data is introduced to it once', () => {
  introduceNewThemes();
  expect([settings().skin, state.spbIntro, state.fbIntro, state.wsIntro]).toEqual(['spb', false, false, false]);

  engine.set(engine.newDb());
  engine.addOp({ d: '2026-01-05', type: 'deposit', asset: 'USDT', qty: 100 });
  introduceNewThemes();
  expect([settings().skin, state.spbIntro, state.fbIntro, state.wsIntro]).toEqual(['spb', true, false, false]);

  settings().skin = 'football';
  state.spbIntro = false;
  introduceNewThemes();
  expect([settings().skin, state.spbIntro]).toEqual(['football', false]);
});
