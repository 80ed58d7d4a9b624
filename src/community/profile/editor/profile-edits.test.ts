// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { state } from '../../../app/state';
import type { LiveView } from '../../../diary/types';
import type { ProfileRecord } from '../../rules/records';
import { saveProfileDraft, loadProfileDraft } from './profile-draft';
import { createProfileUpdate, chooseSticker, type ProfileEdits, createProfileEdits } from './profile-edits';

const SAVED: ProfileRecord = { nick: 'Ida', about: 'Holds', tickers: ['BTC'], glow: 'gold', depositShow: false };

test.each<[string, ProfileRecord, Partial<ProfileEdits>, number | null, object]>([
  ['nothing but spaces', {}, { nick: ' Ida ', about: 'Holds\n' }, 5, {}],
  ['a name and a look', {}, { nick: 'Max', badge: 'owl', glow: null }, 5, { nick: 'Max', badge: 'owl', glow: null }],
  ['a look below zero', { stats: { rating: -1 } }, { badge: 'owl', glow: null }, 5, {}],
  ['the deposit on', {}, { depositShow: true }, 99.6, { depositShow: true, deposit: 100 }],
  ['the deposit on, without a value', {}, { depositShow: true }, null, { depositShow: true }],
  ['the deposit off', { depositShow: true }, { depositShow: false }, 5, { depositShow: false }],
])('the profile update has the right fields for %s', (_, differing, edited, usd, sent) => {
  const saved = { ...SAVED, ...differing };
  state.live = usd === null ? null : ({ usd } as LiveView);
  expect(createProfileUpdate({ ...createProfileEdits(saved), ...edited }, saved)).toEqual({
    about: 'Holds',
    tickers: ['BTC'],
    ...sent,
  });
});

test.each([
  ['neon', 'wave', 'neon'],
  ['neon', 'owl', null],
  ['neon', null, null],
  ['gold', null, 'gold'],
])('the glow %s with the newly chosen sticker %s becomes %s', (glow, badge, left) => {
  const edits = createProfileEdits({ badge: 'sprout', glow });
  chooseSticker(edits, badge);
  expect(edits.glow).toBe(left);
});

test('a draft is restored only for its own account, and deleted if it has a new name that can’t be changed yet', () => {
  const words = { nick: 'Max', about: 'Holds', tickers: ['BTC'] };
  saveProfileDraft('ida', words, SAVED);
  expect([loadProfileDraft('eve', SAVED), loadProfileDraft('ida', SAVED)]).toEqual([null, words]);
  expect(loadProfileDraft('ida', { ...SAVED, nickChangeAfter: '2030-01-01' })).toBeNull();
  expect(loadProfileDraft('ida', SAVED)).toBeNull();
});
