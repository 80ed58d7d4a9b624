// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import type { StakeChange } from '../../diary/types';
import { $, $$ } from '../../foundation/ui/elements';
import { addDays, getToday } from '../../foundation/time/days';
import { openStakeDetails } from './stake-details';
import { openStakeForm } from './stake-form';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));
// The day doesn't change between two steps of a test.
vi.useFakeTimers({ toFake: ['Date'] });

const ago = (days: number): string => addDays(getToday(), -days);

beforeEach(() => {
  document.body.innerHTML = '<div id="sheet-root"></div>';
});

it.each([
  ['on the day on which the old one ended', 40, ago(10)],
  ['today if its term would be over already', 100, getToday()],
])('a renewed stake starts %s', (_, age, start) => {
  engine.set(
    createDiary({ stakes: [{ id: 's', asset: 'ETH', qty: 1, apr: 5, term: 30, start: ago(age), payout: 'D' }] }),
  );
  openStakeDetails('s');
  $$('button')
    .find(({ textContent }) => textContent?.trim() === 'Продлить')
    ?.click();
  expect($<HTMLInputElement>('[data-f="start"]')?.value).toBe(start);
});

it.each([
  ['its end', { qty: 1, ended: ago(1) }],
  ['its corrected deposit', { qty: 2 }],
])('a stake whose form is open keeps %s from another tab', (_, change) => {
  const stake = { id: 's', asset: 'ETH', qty: 1, apr: 5, term: 0, start: ago(9), payout: 'D' };
  engine.set(createDiary({ stakes: [stake] }));
  openStakeForm(engine.stake('s'));
  engine.saveStake({ ...stake, ...change });
  $('[data-payout="W"]')?.click();
  $$('button')
    .findLast(({ textContent }) => textContent?.trim() === 'Сохранить')
    ?.click();
  const { qty } = change;
  expect(engine.stake('s')).toMatchObject({ ...change, vers: [{ qty }, { qty, payout: 'W' }] });
});

it('the details and the form of a stake show the same yearly reward, which includes that of compounded rewards', () => {
  const stake = { id: 's', asset: 'ETH', qty: 1, apr: 5, term: 0, start: ago(500), payout: 'D', compound: true };
  engine.set(createDiary({ stakes: [stake] }));
  openStakeDetails('s');
  openStakeForm(stake);
  const rewards = $$('dt').flatMap(({ textContent, nextElementSibling }) =>
    textContent === 'Доход в год' ? parseFloat(nextElementSibling?.textContent.replace('≈ 0,', '0.') ?? '') : [],
  );
  expect(rewards).toEqual([0.0549, 0.0549].map((units) => expect.closeTo(units, 4)));
});

it('a deposit that was topped up stays in the history of a stake whose rate the exchange changes often', () => {
  const change = { t: 0, d: ago(50) };
  const changes = Array.from({ length: 40 }, (_, i): StakeChange => ({
    ...change,
    ch: [['apr', i, i + 1]],
    auto: true,
  }));
  const log: StakeChange[] = [{ ...change, ch: [['qty', 1, 1.5]] }, ...changes];
  const stake = { id: 's', asset: 'ETH', qty: 1.5, apr: 40, term: 0, start: ago(60), payout: 'D', log };
  engine.set(createDiary({ stakes: [stake] }));
  openStakeDetails('s');
  expect(document.body.textContent).toContain('→ 1,5');
});
