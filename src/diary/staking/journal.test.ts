import { describe, expect, it } from 'vitest';
import { DiaryIndex } from '../document/diary-index';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../fixture';
import { formatTimeOfDay } from '../document/moments';
import { deleteStake, storeStake, findStakeById, summarizeAssetStakes, createRewardOperations } from './stakes';
import { listStakeChanges, listStakeEnds } from './journal';
import type { Stake } from '../types';

const NOW = new Date(2024, 2, 10, 15, 30).getTime();

function stake(terms: Partial<Stake>): Stake {
  return { id: 's', asset: 'USDT', qty: 1000, apr: 12, term: 0, start: '2024-01-01', payout: 'M', ...terms };
}

describe('staking in a diary', () => {
  it('adds the rewards to the holdings on their days, and removes them with the stake', () => {
    const doc = createDiary({
      ops: [createOperation('2024-01-01', 'deposit', { asset: 'USDT', qty: 1000 })],
      days: [createClosedDay('2024-01-31', {}), createClosedDay('2024-02-01', {})],
    });
    storeStake(new DiaryIndex(doc), stake({ ex: 'okx' }), NOW);
    expect(computeDiaryOn(doc, '2024-03-10').views.map((view) => [view.usd, view.pnl])).toEqual([
      [1000, 0],
      [1010, 10],
    ]);
    expect(createRewardOperations(new DiaryIndex(doc), '2024-02-29')).toMatchObject([
      {
        id: 'stk-s-1',
        d: '2024-02-01',
        t: new Date(2024, 1, 1).getTime() + 1,
        type: 'income',
        qty: 10,
        stake: 's',
        ex: 'okx',
        gen: true,
      },
    ]);
    deleteStake(doc, 's');
    expect(computeDiaryOn(doc, '2024-03-10').ledger.finalState.q['USDT']).toBe(1000);
  });

  it('sums up the units in staking and those that are locked', () => {
    const doc = createDiary({
      stakes: [
        stake({}),
        stake({ term: 90, qty: 50 }),
        stake({ term: 45, qty: 7 }),
        stake({ start: '2024-04-01', qty: 3 }),
        stake({ asset: 'BTC' }),
      ],
    });
    expect(summarizeAssetStakes(new DiaryIndex(doc), 'USDT', '2024-03-10')).toEqual({ q: 1053, locked: 53, n: 3 });
  });

  it('gives a new stake an id and replaces a stored one in its place', () => {
    const doc = createDiary({ stakes: [stake({})] });
    const { id: _, ...terms } = stake({ qty: 5 });
    const fresh = storeStake(new DiaryIndex(doc), terms, NOW);
    storeStake(new DiaryIndex(doc), stake({ qty: 7 }), NOW);
    expect(doc.stakes.map((one) => one.qty)).toEqual([7, 5]);
    expect([fresh.createdAt, fresh.id.length > 8]).toEqual([NOW, true]);
  });

  it.each(['2024-02-15', '2024-03-01'])('is counted in current units after a share split on %s', (d) => {
    const split = createOperation(d, 'adjust', { asset: 'BTC', value: 50, times: 10, time: '00:00' });
    const ops = [createOperation('2024-01-01', 'deposit', { asset: 'BTC', qty: 5, price: 1000 }), split];
    const doc = createDiary({ ops, stakes: [stake({ asset: 'BTC', qty: 4 })] });
    const index = new DiaryIndex(doc);
    expect([
      summarizeAssetStakes(index, 'BTC', '2024-03-10').q,
      computeDiaryOn(doc, '2024-03-10').ledger.finalState.q['BTC'],
    ]).toEqual([40, expect.closeTo(50.8, 9)]);
    // Users see and enter deposits in current units. Each version of the terms is stored in the units of its own day.
    const one = findStakeById(index, 's') as Stake;
    const terms = { payout: 'M', every: null, compound: false, term: 0, autoRenew: false };
    const vers = [one.qty, 30].map((qty, i) => ({ d: i ? '2024-03-10' : one.start, qty, ...terms }));
    storeStake(index, { ...one, qty: 30, vers }, NOW);
    expect([findStakeById(index, 's')?.qty, doc.stakes[0]?.vers?.map(({ qty }) => qty)]).toEqual([30, [4, 30]]);
    doc.ops.pop();
    expect(summarizeAssetStakes(new DiaryIndex(doc), 'BTC', '2024-03-09').q).toBe(30);
  });

  /**
   * Each correction consists of its day and the stake's quantity before and after it. The asset had a 10-for-1 split on
   * 15 February.
   */
  it.each<[string, [day: string, from: number, to: number][], number]>([
    ['in an earlier version, that took what was typed for units of the start', [['2024-03-01', 4, 40]], 40],
    [
      'twice in such a version',
      [
        ['2024-03-01', 4, 41],
        ['2024-03-02', 41, 45],
      ],
      45,
    ],
    ['before the split', [['2024-02-10', 4, 40]], 400],
    ['by a little, before the split was put in', [['2024-02-20', 4, 5]], 50],
    ['in this version', [['2024-03-01', 40, 45]], 45],
  ])('converts a deposit to current units if it was corrected from the start %s', (_, corrections, now) => {
    const split = createOperation('2024-02-15', 'adjust', { asset: 'BTC', value: 50, times: 10, time: '00:00' });
    const log = corrections.map(([d, from, to]) => ({ t: 0, d, ch: [['qty', from, to]], fix: true }));
    const typed = corrections.at(-1)?.[2] ?? 0;
    const qty = corrections[0]?.[1] === 4 ? typed : typed / 10;
    const index = new DiaryIndex(
      createDiary({ ops: [split], stakes: [stake({ asset: 'BTC', qty, log } as Partial<Stake>)] }),
    );
    expect(findStakeById(index, 's')?.qty).toBe(now);
    storeStake(index, { ...(findStakeById(index, 's') as Stake), apr: 12 }, NOW);
    expect([findStakeById(index, 's')?.qty, index.doc.stakes[0]?.qty]).toEqual([now, now / 10]);
  });
});

describe('the journal of stakes', () => {
  it.each<[name: string, terms: Partial<Stake>, expected: object | null]>([
    [
      'a term that is over',
      { term: 45, createdAt: new Date(2024, 0, 1, 9, 5).getTime() },
      {
        id: 'stkend-s',
        d: '2024-02-15',
        time: '09:05',
        t: new Date(2024, 1, 15, 9, 5).getTime(),
        early: false,
        pays: 2,
        deposit: 1000,
      },
    ],
    [
      'closed before its term',
      { term: 45, ended: '2024-02-01', endedAt: new Date(2024, 1, 1, 18).getTime(), compound: true },
      { d: '2024-02-01', time: '18:00', early: true, qty: 1010, earned: 10 },
    ],
    ['an old one that knows neither moment', { term: 45 }, { d: '2024-02-15', time: '15:30' }],
    ['one that goes on', {}, null],
    ['one of an asset that is gone', { term: 45, asset: 'GONE' }, null],
  ])('%s', (_, terms, expected) => {
    const doc = createDiary({ stakes: [stake(terms)] });
    expect(listStakeEnds(new DiaryIndex(doc), NOW)).toMatchObject(expected ? [expected] : []);
    expect(listStakeEnds(new DiaryIndex(doc), NOW + 3_600_000)).toEqual(listStakeEnds(new DiaryIndex(doc), NOW));
  });

  it('lists every change of terms', () => {
    const log: Stake['log'] = [
      { t: NOW, d: '2024-03-10', ch: [['apr', 12, 10]], auto: true },
      { t: NOW, d: '2024-03-10', ch: [] },
      { t: 0, d: '2024-03-11', ch: [['qty', 1000, 1500]], fix: true },
    ];
    expect(listStakeChanges(createDiary({ stakes: [stake({ log })] }))).toMatchObject([
      { id: 'stkchg-s-0', time: formatTimeOfDay(NOW), auto: true, fix: false },
      { id: 'stkchg-s-2', time: null, auto: false, fix: true, ex: null },
    ]);
  });
});
