import { assert, constantFrom, boolean, integer, option, property, record } from 'fast-check';
import { describe, expect, it } from 'vitest';
import { addMonthsToDay, getStakeApy, createStakeVersion } from './schedule';
import { calculateStakePlan } from './plan';
import type { Stake } from '../types';
import { addDays } from '../../foundation/time/days';

function stake(terms: Partial<Stake>): Stake {
  return { id: 's', asset: 'USDT', qty: 1000, apr: 12, term: 0, start: '2024-01-01', payout: 'M', ...terms };
}

/** Returns "MM-DD units" for each payout, with up to four decimals. */
function pays(terms: Partial<Stake>, until: string): string[] {
  return calculateStakePlan(stake(terms), until).pays.map((pay) => `${pay.d.slice(5)} ${Number(pay.q.toFixed(4))}`);
}

describe('the payouts of a stake', () => {
  it.each<[name: string, terms: Partial<Stake>, until: string, expected: string[]]>([
    [
      'monthly from the 31st: the day comes back after a short month',
      { start: '2024-01-31' },
      '2024-05-01',
      ['02-29 10', '03-31 10', '04-30 10'],
    ],
    [
      'compound: rewards earn too',
      { start: '2024-01-31', compound: true },
      '2024-04-30',
      ['02-29 10', '03-31 10.1', '04-30 10.201'],
    ],
    [
      'a term ends between two payouts: the cut period pays its part',
      { term: 45 },
      '2024-03-10',
      ['02-01 10', `02-15 ${Number(((10 * 14) / 29).toFixed(4))}`],
    ],
    [
      'closed early between two payouts',
      { ended: '2024-02-11' },
      '2024-03-10',
      ['02-01 10', `02-11 ${Number(((10 * 10) / 29).toFixed(4))}`],
    ],
    [
      'closed on a payout day: that reward is the last',
      { payout: 'D', apr: 36.5, ended: '2024-01-03' },
      '2024-03-10',
      ['01-02 1', '01-03 1'],
    ],
    ['every ten days', { payout: 'N', every: 10, apr: 36.5 }, '2024-01-25', ['01-11 10', '01-21 10']],
    ['every 0 days counts as daily', { payout: 'N', every: 0, apr: 36.5 }, '2024-01-02', ['01-02 1']],
    ['an unknown payout code is monthly', { payout: '?' }, '2024-02-01', ['02-01 10']],
    [
      'a period pays the rate of its first day',
      {
        rates: [
          { d: '2024-01-01', apr: 12 },
          { d: '2024-03-01', apr: 24 },
        ],
      },
      '2024-04-01',
      ['02-01 10', '03-01 10', '04-01 20'],
    ],
    [
      'more money from a day on: the cut period at the old terms, then a schedule of its own',
      {
        qty: 1500,
        vers: [
          { d: '2024-01-01', qty: 1000, payout: 'M', every: null, compound: false, term: 0, autoRenew: false },
          { d: '2024-03-15', qty: 1500, payout: 'M', every: null, compound: false, term: 0, autoRenew: false },
        ],
      },
      '2024-05-20',
      ['02-01 10', '03-01 10', `03-15 ${Number(((10 * 14) / 31).toFixed(4))}`, '04-15 15', '05-15 15'],
    ],
    ['no deposit', { qty: 0 }, '2024-05-01', []],
    ['no start', { start: '' }, '2024-05-01', []],
  ])('%s', (_, terms, until, expected) => {
    expect(pays(terms, until)).toEqual(expected);
  });

  it('continue after the renewal of a term, with consecutive numbers', () => {
    const plan = calculateStakePlan(stake({ payout: 'D', term: 30, autoRenew: true }), '2024-02-15');
    expect(plan).toMatchObject({ status: 'locked', lockEnd: '2024-03-01', cycles: 2, next: { d: '2024-02-16' } });
    expect(plan.pays.filter((pay) => pay.d <= '2024-01-31')).toHaveLength(30);
    expect(plan.pays.map((pay) => pay.n)).toEqual(plan.pays.map((_, i) => i + 1));
  });

  it('end after 40,000, however long the schedule is', () => {
    expect(calculateStakePlan(stake({ payout: 'D' }), '9999-01-01').pays).toHaveLength(40_000);
  });
});

describe('the status of a stake', () => {
  it.each<[name: string, terms: Partial<Stake>, expected: object]>([
    ['flexible', {}, { status: 'active', lockEnd: null, termEnd: null, next: { d: '2024-04-01', q: 10 } }],
    ['in its term', { term: 90 }, { status: 'locked', lockEnd: '2024-03-31', termEnd: '2024-03-31' }],
    ['over', { term: 45 }, { status: 'ended', termEnd: '2024-02-15', next: null, principal: 1000 }],
    ['closed early', { term: 90, ended: '2024-02-01' }, { status: 'ended', next: null }],
    ['closed before it began', { start: '2024-04-01', ended: '2024-03-10' }, { status: 'ended', next: null, pays: [] }],
    [
      'starts tomorrow',
      { start: '2024-03-11', term: 10, payout: 'D' },
      { status: 'future', lockEnd: '2024-03-21', next: { d: '2024-03-12' }, pays: [], earned: 0 },
    ],
    [
      'the last, cut payout is still to come',
      { start: '2024-03-01', term: 15 },
      { status: 'locked', next: { d: '2024-03-16', q: (10 * 15) / 31 } },
    ],
  ])('%s', (_, terms, expected) => {
    expect(calculateStakePlan(stake(terms), '2024-03-10')).toMatchObject(expected);
  });

  it('compound interest gives a higher annual yield', () => {
    expect(getStakeApy(stake({}))).toBeCloseTo(0.12, 12);
    expect(getStakeApy(stake({ compound: true }))).toBeCloseTo(0.126825, 6);
  });
});

describe('terms that change on 15 March, with a reward of one unit a day', () => {
  const RENEWING = { term: 30, autoRenew: true };

  it.each<[name: string, before: Partial<Stake>, after: Partial<Stake>, end: string, earned: number]>([
    ['a flexible stake is locked from that day', {}, { term: 30 }, '2024-04-14', 104],
    ['without renewal the running term is served out', RENEWING, { term: 30 }, '2024-03-31', 90],
    ['a longer term counts from the last renewal', RENEWING, { term: 60 }, '2024-04-30', 120],
    ['a longer first term counts from the start', { term: 90 }, { term: 100 }, '2024-04-10', 100],
    ['a term that has passed already takes nothing back', { term: 90 }, { term: 30 }, '2024-03-15', 74],
    ['more money leaves the term alone', { term: 90 }, { term: 90, qty: 2000 }, '2024-03-31', 106],
  ])('%s', (_, before, after, end, earned) => {
    const daily = { payout: 'D', apr: 36.5 };
    const now = stake({ ...daily, ...after });
    now.vers = [
      createStakeVersion(stake({ ...daily, ...before }), '2024-01-01'),
      createStakeVersion(now, '2024-03-15'),
    ];
    const plan = calculateStakePlan(now, '2024-12-31');
    expect([plan.status, plan.termEnd, plan.pays.at(-1)?.d]).toEqual(['ended', end, end]);
    expect(plan.earned).toBeCloseTo(earned, 9);
  });

  it('a larger deposit does not change the days of renewal', () => {
    const now = stake({ ...RENEWING, qty: 2000 });
    now.vers = [createStakeVersion(stake(RENEWING), '2024-01-01'), createStakeVersion(now, '2024-03-15')];
    expect(calculateStakePlan(now, '2024-04-05')).toMatchObject({ status: 'locked', lockEnd: '2024-04-30', cycles: 4 });
  });
});

const days = integer({ min: 0, max: 700 }).map((n) => addDays('2023-01-01', n));
const anyStake = record({
  payout: constantFrom('D', 'W', 'M', 'Y', 'N'),
  every: integer({ min: 1, max: 40 }),
  term: constantFrom(0, 1, 30, 45, 365),
  compound: boolean(),
  autoRenew: boolean(),
  start: days,
  ended: option(days),
}).map(stake);

it('a plan that is computed later only adds payouts, and never changes past ones', () => {
  assert(
    property(anyStake, days, days, (one, a, b) => {
      const [early, late] = a < b ? [a, b] : [b, a];
      const before = calculateStakePlan(one, early);
      const after = calculateStakePlan(one, late);
      expect(after.pays.slice(0, before.pays.length)).toEqual(before.pays);
      const following = after.pays[before.pays.length];
      const due = before.next && before.next.d <= late ? before.next : null;
      expect(following ? { d: following.d, q: following.q } : null).toEqual(due);
      expect(after.pays.every((pay, i) => pay.d >= (after.pays[i - 1]?.d ?? one.start))).toBe(true);
    }),
  );
});

it('months can be added and subtracted across the ends of years', () => {
  expect([-1, 1, 13, -14].map((n) => addMonthsToDay('2024-01-31', n))).toEqual([
    '2023-12-31',
    '2024-02-29',
    '2025-02-28',
    '2022-11-30',
  ]);
});
