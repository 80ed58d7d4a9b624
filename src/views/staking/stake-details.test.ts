// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { $, $$ } from '../../foundation/ui/elements';
import { addDays, getToday } from '../../foundation/time/days';
import { openStakeDetails } from './stake-details';
const ago = (days: number): string => addDays(getToday(), -days);

it.each([
  ['on the day on which the old one ended', 40, ago(10)],
  ['today if its term would be over already', 100, getToday()],
])('a renewed stake starts %s', (_, age, start) => {
  engine.set(
    createDiary({ stakes: [{ id: 's', asset: 'ETH', qty: 1, apr: 5, term: 30, start: ago(age), payout: 'D' }] }),
  );
  document.body.innerHTML = '<div id="sheet-root"></div>';
  openStakeDetails('s');
  $$('button')
    .find(({ textContent }) => textContent?.trim() === 'Продлить')
    ?.click();
  expect($<HTMLInputElement>('[data-f="start"]')?.value).toBe(start);
});
