import { array, assert, constantFrom, integer, property, record } from 'fast-check';
import { describe, expect, it, vi } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import { listHoldingsByExchange } from '../days/exchange-holdings';
import { getMomentAtTimeOfDay } from '../document/moments';
import { getCostBasis } from '../figures/cost-basis';
import { getAssetUnitsByMember } from '../ledger/ledger';
import { OPERATION_TYPE_NAMES } from '../ledger/operations';
import { buildCombinedPortfolio, buildPortfolioIfCombined } from './build-portfolio';
import { omitMemberData } from '../registry/combined-portfolio-file';
import { summarizeAssetStakes } from '../staking/stakes';
import { sum } from '../../foundation/lists';
import type { DayRecord, Diary, OperationType } from '../types';

const TODAY = '2024-03-10';

/** Builds a combined portfolio of these members, whose ids are "a", "b" and so on. */
function sumOf(members: readonly Diary[], fields: Partial<Diary> = {}): Diary {
  const ids = members.map((_, i) => String.fromCharCode(97 + i));
  const sum = createDiary({ pfId: 'sum', sum: { members: ids, created: 0 }, ...fields });
  sum.settings.pfKind = 'sum';
  return buildCombinedPortfolio(sum, (id) => structuredClone(members[ids.indexOf(id)] ?? null));
}

const listPlacesOfBitcoins = (...members: Diary[]) =>
  listHoldingsByExchange(computeDiaryOn(sumOf(members), TODAY), 'BTC', TODAY);

const report = (d: string, usd: number, pnl: number, units: Record<string, [q: number, p: number]>): DayRecord => ({
  d,
  src: 'excel',
  usd,
  pnl,
  fx: 90,
  rub: usd * 90,
  btcPx: units['BTC']?.[1] ?? null,
  assets: Object.fromEntries(Object.entries(units).map(([id, [q, p]]) => [id, { q, p }])),
});

/** Creates a portfolio with one imported report. Its holdings are worth `flow` dollars more than the report's total. */
const reportedOn = (d: string, flow: number, fx: number): Diary =>
  createDiary({
    days: [{ ...report(d, 100, 0, { USDT: [100, 1] }), fx }],
    baseline: { d, q: { USDT: 100 + flow }, alloc: { 'Валютный фонд': { a: { USDT: 100 + flow } } }, flow },
  });

const paying = (name: string, fund?: true): Diary =>
  createDiary({
    assets: [createCoin('USDT', { kind: 'cash', cat: name })],
    categories: [{ name, plan: 0, color: '', fund }],
  });

const holding = (qty: number): Diary =>
  createDiary({ ops: [createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty, price: 10, cat: 'BTC' })] });

const day = integer({ min: 1, max: 6 }).map((n) => `2024-03-0${n}`);
const amount = integer({ min: 0, max: 4000 }).map((n) => n / 100);
const cat = constantFrom(undefined, 'Валютный фонд', 'BTC', 'ETH', 'Трейдинг');
const operation = record({
  d: day,
  type: constantFrom(...(Object.keys(OPERATION_TYPE_NAMES) as OperationType[])),
  asset: constantFrom('USDT', 'BTC', 'ETH'),
  toAsset: constantFrom('BTC', 'ETH'),
  qty: amount,
  toQty: amount,
  price: amount,
  value: amount,
  fund: constantFrom('USDT', 'ETH', 'ext'),
  cat,
  fromCat: cat,
  toCat: cat,
  parts: record({ BTC: amount, USDT: amount }),
  source: constantFrom('fund' as const, 'income' as const, 'ext' as const),
  asFlow: constantFrom(true, false),
  income: constantFrom(true, false),
}).map((fields) => ({ ...fields, id: '', t: getMomentAtTimeOfDay(fields.d) }));
const ops = array(operation, { maxLength: 12 }).map((list) => list.map((one, i) => ({ ...one, id: `op${i}` })));

describe('a combined portfolio', () => {
  it('has the total value, units, flow and costs of its members, whatever their operations', () => {
    const days = [1, 2, 3, 4, 5, 6, 7].map((n) => createClosedDay(`2024-03-0${n}`, { BTC: 100 + 7 * n, ETH: 20 - n }));
    assert(
      property(ops, ops, ops, (...lists) => {
        const members = lists.map((list) => createDiary({ ops: list, days: structuredClone(days) }));
        const coins = members[0]?.assets.slice(1) ?? [];
        for (const coin of coins) coin.entry = { avg: 9, d: '2024-03-03', t: getMomentAtTimeOfDay('2024-03-03') };
        const books = members.map((member) => computeDiaryOn(structuredClone(member), TODAY));
        const sum = computeDiaryOn(sumOf(members), TODAY);
        const total = (of: (computed: typeof sum) => number): number =>
          books.reduce((all, computed) => all + of(computed), 0);
        for (const view of sum.views)
          for (const money of ['usd', 'rub'] as const)
            expect(view[money]).toBeCloseTo(
              total((computed) => computed.viewByDate.get(view.d)?.[money] ?? 0),
              5,
            );
        for (const id of ['USDT', 'BTC', 'ETH'])
          expect(sum.ledger.finalState.q[id] ?? 0).toBeCloseTo(
            total(({ ledger }) => ledger.finalState.q[id] ?? 0),
            6,
          );
        for (const id of ['BTC', 'ETH']) {
          const held = (computed: typeof sum): number => getCostBasis(computed)[id]?.cc['RUB'] ?? 0;
          const sold = (computed: typeof sum): number => getCostBasis(computed)[id]?.sold?.cost.cost ?? 0;
          for (const cost of [held, sold]) expect(cost(sum)).toBeCloseTo(total(cost), 4);
        }
        const flow = ({ ledger }: typeof sum): number => ledger.steps.reduce((all, step) => all + step.flow, 0);
        expect(flow(sum)).toBeCloseTo(total(flow), 5);
      }),
      { numRuns: 200 },
    );
  });

  it('holds nothing of an asset that all members have sold, however large the amounts were', () => {
    const gone = { heir: 'BTC', d: '2024-03-08', t: getMomentAtTimeOfDay('2024-03-08'), assets: [], manual: [] };
    const member = (first: number, second: number, sold: string): Diary =>
      createDiary({
        ops: [
          ...[first, second].map((qty) => createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty, cat: 'Мемы' })),
          createOperation(sold, 'withdraw', { asset: 'ETH', qty: first + second }),
        ],
        formerCats: [{ ...gone, name: 'Мемы' }],
      });
    const members = [
      [87_170_519.16, 4_718_772.95],
      [2045.81, 3838.43],
    ].map(([first = 0, second = 0], i) => member(first, second, `2024-03-0${9 - i * 2}`));
    const { q, alloc } = computeDiaryOn(sumOf(members), TODAY).ledger.finalState;
    expect([q['ETH'], Object.values(alloc).flatMap(({ a }) => Object.keys(a))]).toEqual([0, []]);
  });

  it('adds up a member with imported reports and one with manual entries', () => {
    const reported = createDiary({
      days: [
        report('2024-03-01', 1000, 0, { BTC: [1, 600], USDT: [400, 1] }),
        report('2024-03-02', 1100, 100, { BTC: [1, 700], USDT: [400, 1] }),
        report('2024-03-04', 1200, 50, { BTC: [1, 750], USDT: [450, 1] }),
        createClosedDay('2024-03-05', { BTC: 800 }),
      ],
      baseline: {
        d: '2024-03-04',
        q: { BTC: 1, USDT: 450 },
        alloc: { BTC: { a: { BTC: 1 } }, 'Валютный фонд': { a: { USDT: 450 } } },
        flow: 0,
      },
    });
    // 500 dollars are deposited on the 2nd, and 300 on the 3rd, a day that was never closed.
    const byHand = createDiary({
      ops: [
        createOperation('2024-03-02', 'deposit', { asset: 'USDT', qty: 500 }),
        createOperation('2024-03-03', 'deposit', { asset: 'USDT', qty: 300 }),
      ],
      days: [createClosedDay('2024-03-02', { BTC: 700 }), createClosedDay('2024-03-05', { BTC: 800 })],
    });
    const { views } = computeDiaryOn(sumOf([reported, byHand]), TODAY);
    expect(views.map(({ d, usd, flow, pnl }) => [d, usd, flow, pnl])).toEqual([
      ['2024-03-01', 1000, 0, 0],
      ['2024-03-02', 1600, 500, 100],
      // 1200 of the first member, and 500 of the second member's last earlier view.
      ['2024-03-04', 1700, 50, 50],
      // 800 + 450 + 800. Of the change, 300 were deposited and 50 are income.
      ['2024-03-05', 2050, 300, 50],
    ]);
    expect(views.map(({ ret }) => ret)).toEqual(
      [0, 100 / 1500, 50 / 1650, 50 / 2000].map((ret) => expect.closeTo(ret, 12)),
    );
    expect(views[2]?.a?.['BTC']).toEqual({ q: 1, p: 750, v: 750 });
  });

  it('takes a day’s closing price from a member that held the coin then, not from one that had sold it', () => {
    const sold = createDiary({
      ops: [
        createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 1, price: 10 }),
        createOperation('2024-03-02', 'sell', { asset: 'BTC', qty: 1, price: 10, fund: 'USDT' }),
      ],
      days: ['01', '02', '03', '04'].map((n) => createClosedDay(`2024-03-${n}`, { BTC: 10 })),
    });
    const keeping = { ...holding(1), days: [createClosedDay('2024-03-03', { BTC: 8 })] };
    const { days } = sumOf([sold, keeping]);
    expect(days.map(({ assets }) => assets?.['BTC']?.p)).toEqual([10, 10, 8, 10]);
  });

  it.each([
    ['had another midnight', { BTC: 9 }],
    ['never heard one', {}],
  ])('counts a coin deposited without a price as a flow, not as income, if its member %s', (_, prices) => {
    const ops = [createOperation('2024-03-02', 'deposit', { asset: 'BTC', qty: 2 })];
    const other = createDiary({ ops, days: [createClosedDay('2024-03-02', prices)] });
    const days = ['2024-03-01', '2024-03-02'].map((d) => createClosedDay(d, { BTC: 10 }));
    const { views } = computeDiaryOn(sumOf([{ ...holding(1), days }, other]), TODAY);
    expect(views.map(({ usd, flow, pnl }) => [usd, flow, pnl])).toEqual([
      [10, 10, 0],
      [30, 20, 0],
    ]);
  });

  it('keeps a final closing price if the member has the same coin under a second id with only a live price', () => {
    const twice = createDiary({
      assets: [createCoin('BTC'), createCoin('BTC-2', { ticker: 'BTC' })],
      ops: ['BTC', 'BTC-2'].map((asset) => createOperation('2024-03-01', 'deposit', { asset, qty: 1, price: 10 })),
      days: [createClosedDay('2024-03-01', { BTC: 10, 'BTC-2': 9 }, { awaits: ['BTC-2'] })],
    });
    const { days } = sumOf([twice, { ...holding(1), days: [createClosedDay('2024-03-01', { BTC: 11 })] }]);
    expect(days[0]).toMatchObject({ assets: { BTC: { p: 10 } } });
    expect(days[0]?.awaits).toBeUndefined();
  });

  it('finds a member’s closing prices if its file lists the days out of order', () => {
    const days = [3, 4, 5, 1, 2].map((n) => createClosedDay(`2024-03-0${n}`, { BTC: 10 * n }));
    const ops = [createOperation('2024-03-01', 'withdraw', { asset: 'BTC', qty: 1 })];
    expect(computeDiaryOn(sumOf([createDiary({ ops, days })]), TODAY).ledger.steps[0]?.flow).toBe(-10);
  });

  it('has a gap instead of a loss after the last report of a member whose reports have no quantities', () => {
    const totals = createDiary({ days: [{ d: '2024-03-02', src: 'excel', usd: 50, pnl: 0 }] });
    const kept = reportedOn('2024-03-02', 0, 90);
    kept.days.push(createClosedDay('2024-03-03', {}), createClosedDay('2024-03-04', {}));
    const { views } = computeDiaryOn(sumOf([kept, totals]), TODAY);
    expect(views.map(({ usd, pnl, ret, gap }) => [usd, pnl, ret, gap])).toEqual([
      [150, 0, 0, undefined],
      [100, 0, 0, 1],
      [100, 0, 0, undefined],
    ]);
  });

  it('starts from the latest baseline with the flows of all baselines, and prefers a day’s own exchange rate to an older one', () => {
    const sum = sumOf([reportedOn('2024-03-01', 5, 80), reportedOn('2024-03-02', 7, 90)]);
    // The first member's flow belongs to the 2nd, for which this member has no view, so the combined baseline includes
    // it.
    expect(sum.baseline).toMatchObject({ d: '2024-03-02', q: { USDT: 212 }, flow: 12 });
    expect(sum.days.map(({ d, usd, fx }) => [d, usd, fx])).toEqual([
      ['2024-03-01', 100, 80],
      ['2024-03-02', 200, 90],
    ]);
  });

  it('merges equal assets, and categories with the same name', () => {
    const first = createDiary({
      assets: [
        createCoin('USDT', { kind: 'cash', cat: 'Cash' }),
        createCoin('BTC', { api: { ex: 'okx', code: 'BTC' }, name: 'from the account' }),
      ],
      categories: [
        { name: 'Cash', plan: 0.1, color: '#111111', fund: true },
        { name: 'BTC', plan: 0.9, color: '#222222' },
      ],
    });
    const second = createDiary({
      assets: [
        createCoin('BTC', { name: 'by hand', entry: { avg: 1, d: '2024-03-01', t: 0 } }),
        createCoin('tether', { ticker: 'usdt', cat: 'Валютный фонд' }),
        createCoin('ETH', { source: 'tv', tv: 'NYSE:ETH' }),
        createCoin('ETH-2', { ticker: 'ETH' }),
      ],
      subPlans: { BTC: { BTC: 1 } },
      ops: [
        createOperation('2024-03-01', 'buy', {
          id: 'x',
          asset: 'BTC',
          qty: 2,
          price: 100,
          fund: 'tether',
          cat: 'BTC',
          payCat: 'Валютный фонд',
          prices: { tether: 1 },
        }),
        createOperation('2024-03-01', 'buy', { id: 'y', asset: 'ETH-2', qty: 1, price: 10, fund: 'ext' }),
      ],
      inflowEdits: { items: { 'op:y': 12, baseline: 3 }, extra: [{ id: 'e', d: '2024-03-01', v: 1, note: '', t: 0 }] },
    });
    const sum = sumOf([first, second]);
    expect(sum.assets.map(({ id, name, cat, entry }) => [id, name, cat, entry])).toEqual([
      ['USDT', 'USDT', 'Cash', undefined],
      ['BTC', 'by hand', 'BTC', undefined],
      ['ETH', 'ETH', 'ETH', undefined],
      ['ETH-2', 'ETH-2', 'ETH-2', undefined],
    ]);
    expect(sum.categories.map(({ name, plan, fund }) => [name, plan, fund])).toEqual([
      ['Cash', 0.1, true],
      ['BTC', 0.9, undefined],
      ['ETH', 0, undefined],
    ]);
    expect(sum.ops[0]).toMatchObject({
      id: 'b~x',
      pf: 'b',
      asset: 'BTC',
      fund: 'USDT',
      payCat: 'Cash',
      prices: { USDT: 1 },
    });
    expect(sum.inflowEdits).toEqual({ items: { 'op:b~y': 12 }, extra: [expect.objectContaining({ id: 'b~e' })] });
    expect(sum.subPlans['BTC']).toMatchObject({ BTC: 1 });
    expect(computeDiaryOn(sum, TODAY).ledger.finalState.q).toMatchObject({ BTC: 2, USDT: -200, 'ETH-2': 1 });
  });

  it('has each member’s coins on the member’s own exchange, and a wallet’s on none', () => {
    const [traded, wallet] = [holding(1), holding(3)];
    for (const item of [...traded.ops, ...traded.assets]) item.ex = 'binance';
    const linked = { ...holding(2), api: { ex: 'okx', hint: '' } };
    expect(listPlacesOfBitcoins(traded, wallet, linked)).toEqual([
      { ex: null, q: 3 },
      { ex: 'okx', q: 2 },
      { ex: 'binance', q: 1 },
    ]);
    for (const op of traded.ops) delete op.ex;
    expect(listPlacesOfBitcoins(traded, linked)).toEqual([
      { ex: 'okx', q: 2 },
      { ex: 'binance', q: 1 },
    ]);
  });

  it('names the cash fund as its first member does, even if that member has no category marked as the fund', () => {
    const sum = sumOf([paying('Деньги'), paying('Валютный фонд', true)]);
    expect(sum.categories.map(({ name, fund }) => [name, fund])).toEqual([['Деньги', true]]);
  });

  it('leaves out deleted members, itself and other combined portfolios, and lists them as missing', () => {
    vi.spyOn(console, 'error').mockReturnValue();
    const member = createDiary({
      ops: [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 5 })],
      days: [createClosedDay('2024-03-02', { BTC: 1 })],
    });
    const other = createDiary({ settings: { ...createDiary().settings, pfKind: 'sum' } });
    const sum = sumOf([member, other], { sum: { members: ['a', 'b', 'gone', 'sum'], created: 0 } });
    expect(sum.sum).toMatchObject({
      members: ['a', 'b', 'gone', 'sum'],
      missing: ['b', 'gone', 'sum'],
      info: [{ id: 'a', n: 1, kind: 'hand' }],
    });
    expect(computeDiaryOn(sum, TODAY).views.map(({ usd }) => usd)).toEqual([5]);

    const empty = sumOf([], { days: [createClosedDay('2024-03-01', { BTC: 1 })] });
    expect([empty.categories.map(({ name }) => name), empty.ops, empty.days.length]).toEqual([
      ['Валютный фонд'],
      [],
      1,
    ]);
    const broken = { ...empty, days: null } as unknown as Diary;
    expect(buildPortfolioIfCombined(broken)).toBe(broken);
  });

  it('moves units left in a member’s deleted category to its replacement, but not those of another member’s category of that name', () => {
    const deleted = holding(2);
    deleted.categories = deleted.categories.filter(({ name }) => name !== 'BTC');
    deleted.formerCats = [
      { name: 'BTC', heir: 'ETH', d: '2024-03-02', t: getMomentAtTimeOfDay('2024-03-02'), assets: [], manual: [] },
    ];
    const { alloc } = computeDiaryOn(sumOf([deleted, holding(5)]), TODAY).ledger.finalState;
    expect([alloc['BTC']?.a['BTC'], alloc['ETH']?.a['BTC']]).toEqual([5, 2]);
  });

  it('adds the staking rewards of a deleted category only once to the category that replaces it', () => {
    const member = createDiary({
      ops: [createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 100, price: 1 })],
      stakes: [{ id: 's', asset: 'BTC', qty: 100, apr: 365, term: 0, start: '2024-03-01', payout: 'D' }],
      formerCats: [
        {
          name: 'BTC',
          heir: 'ETH',
          d: '2024-03-05',
          t: getMomentAtTimeOfDay('2024-03-05'),
          assets: ['BTC'],
          manual: [],
        },
      ],
    });
    member.categories = member.categories.filter(({ name }) => name !== 'BTC');
    for (const asset of member.assets) if (asset.cat === 'BTC') asset.cat = 'ETH';
    const { alloc } = computeDiaryOn(sumOf([member]), TODAY).ledger.finalState;
    expect(alloc['BTC']?.a['BTC'] ?? 0).toBeCloseTo(0);
    expect(alloc['ETH']?.a['BTC']).toBeCloseTo(109);
  });

  it('adds each member’s staking rewards to the category that holds the member’s stake', () => {
    const members = ['BTC', 'ETH', 'ETH'].map((cat) =>
      createDiary({
        assets: [createCoin('BTC', { cat })],
        ops: [createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 100, price: 1, cat })],
        stakes: [{ id: 's', asset: 'BTC', qty: 100, apr: 365, term: 0, start: '2024-03-01', payout: 'D' }],
      }),
    );
    const { alloc } = computeDiaryOn(sumOf(members), '2024-03-21').ledger.finalState;
    expect([alloc['BTC']?.a['BTC'], alloc['ETH']?.a['BTC']]).toEqual([120, 240].map((units) => expect.closeTo(units)));
  });

  it('counts stakes in each member’s own units, also if only one member has entered a split', () => {
    const terms = { id: 's', asset: 'BTC', qty: 5, apr: 365, term: 0, start: '2024-03-01', payout: 'D' };
    const split = createOperation('2024-03-05', 'adjust', { asset: 'BTC', value: 50, times: 10, time: '00:00' });
    const members = [[split], []].map((ops) => {
      const member = holding(5);
      return { ...member, ops: [...member.ops, ...ops], stakes: [{ ...terms }] };
    });
    const computed = computeDiaryOn(sumOf(members), TODAY);
    const own = members.map((member) => computeDiaryOn(member, TODAY).ledger.finalState.q['BTC'] ?? 0);
    expect([summarizeAssetStakes(computed.index, 'BTC', TODAY).q, computed.ledger.finalState.q['BTC']]).toEqual([
      55,
      expect.closeTo(sum(own), 9),
    ]);
    expect([...getAssetUnitsByMember(computed, 'BTC', TODAY).values()]).toEqual(
      own.map((units) => expect.closeTo(units, 9)),
    );
  });

  it('stores the days that it closed itself, and prefers the closing prices of its members', () => {
    const member = createDiary({
      ops: [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 5 })],
      days: [createClosedDay('2024-03-01', { BTC: 10 }), createClosedDay('2024-03-03', { BTC: 30 })],
    });
    const opened = sumOf([member]);
    const ohlc = { o: 4, h: 6, l: 3, c: 5 };
    opened.days.push(createClosedDay('2024-03-02', { BTC: 21 }), {
      ...createClosedDay('2024-03-03', { BTC: 31, ETH: 3 }),
      ohlc,
    });
    const file = omitMemberData(opened);
    expect([file.ops, file.assets, file.days.map(({ d }) => d)]).toEqual([[], [], ['2024-03-02', '2024-03-03']]);
    const again = buildCombinedPortfolio(file, () => structuredClone(member));
    expect(again.days.map(({ d, m, assets }) => [d, m, assets?.['BTC']?.p, assets?.['ETH']?.p])).toEqual([
      ['2024-03-01', 1, 10, undefined],
      ['2024-03-02', undefined, 21, undefined],
      ['2024-03-03', undefined, 30, 3],
    ]);
    expect(again.days.at(-1)?.ohlc).toEqual(ohlc);
  });

  it('applies its own exchanger quotes to a day for which its member had none', () => {
    const member = createDiary({
      ops: [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 5 })],
      days: [createClosedDay('2024-03-01', {}, { fx: 90, fxAway: { RUB: 2 } })],
    });
    const heard = { '2024-03-01': { RUB: { rate: 95, buy: 96 } } };
    expect(sumOf([member], { settings: { ...member.settings, heard } }).days).toMatchObject([{ fx: 95, fxBuy: 96 }]);
  });
});
