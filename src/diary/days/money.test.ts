import { expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import { getNetInflowInCurrency } from '../rates/day-in-currency';
import type { Diary, NewOperation, OperationType } from '../types';
import { withExchangeRateAndConvertedPrices } from './merge-day-records';
import type { ComputedDiary } from '../document/computed-diary';
import { updateDayRecords } from '../document/update-day-records';
import { createLiveView } from './live-view';
import { getCostBasis } from '../figures/cost-basis';
import { appendClosedDayToDocument } from './compute-diary';
import { getMomentAtTimeOfDay } from '../document/moments';
import { DiaryIndex } from '../document/diary-index';
import { createAssetsByCurrencyLookup } from '../document/asset-currency';

const TODAY = '2024-03-07';
const tenge = createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null });

function holding(days: Diary['days']): Diary {
  const doc = createDiary({ ops: [createOperation('2024-03-04', 'deposit', { asset: 'KZT', qty: 5_000_000 })], days });
  doc.assets.push(tenge);
  Object.assign(doc.settings, {
    curList: ['USD', 'KZT'],
    fxLive: { KZT: { cb: { value: 512, date: TODAY, ts: Date.now() } } },
  });
  return doc;
}

const tengeOf = (view: { usd: number; fxs?: Readonly<Record<string, number>> | null }): number =>
  view.usd * (view.fxs?.['KZT'] ?? 0);

it('a currency held as an asset keeps its amount and earns nothing in that currency, whatever price was stored', () => {
  // The first day has a market price of the tenge, as earlier versions stored it. The second day has no price, and the
  // third day has no exchange rate.
  const days = [
    createClosedDay('2024-03-04', { KZT: 1 / 480 }, { fxs: { KZT: 500 } }),
    createClosedDay('2024-03-05', {}, { fxs: { KZT: 505 } }),
    createClosedDay('2024-03-06', { KZT: 1 / 490 }, {}),
  ];
  const doc = holding(days);
  const now = () => {
    const computed = computeDiaryOn(doc, TODAY);
    const live = createLiveView(computed, { KZT: { p: 1 / 470 } }, TODAY, NO_BITCOIN_AND_USDC_PRICES);
    return [...computed.views, live];
  };
  const incomes = now().map(({ cur: currency }) => currency['KZT']?.pnl);
  expect(now().map(tengeOf)).toEqual(Array(4).fill(expect.closeTo(5_000_000, 6)));
  expect(incomes.slice(1)).toEqual(Array(3).fill(expect.closeTo(0, 6)));
  updateDayRecords(doc.days, (day) =>
    day === days[1]
      ? withExchangeRateAndConvertedPrices(day, 'KZT', { rate: 530 }, createAssetsByCurrencyLookup(doc))
      : day,
  );
  expect(now().map(tengeOf)).toEqual(Array(4).fill(expect.closeTo(5_000_000, 6)));
});

it('tenge deposited before the exchange rate changes gain or lose in dollars, but not in tenge', () => {
  const doc = holding([500, 505, 510].map((KZT, i) => createClosedDay(`2024-03-0${4 + i}`, {}, { fxs: { KZT } })));
  doc.ops.push(createOperation('2024-03-05', 'deposit', { asset: 'KZT', qty: 1_000_000, price: 1 / 480 }));
  doc.ops.push(createOperation(TODAY, 'withdraw', { asset: 'KZT', qty: 2_000_000, price: 1 / 500 }));
  const computed = computeDiaryOn(doc, TODAY);
  const views = [...computed.views, createLiveView(computed, {}, TODAY, NO_BITCOIN_AND_USDC_PRICES)].slice(1);
  expect(views.map(({ cur: currency }) => currency['KZT']?.pnl)).toEqual(Array(3).fill(expect.closeTo(0, 4)));
  expect(views[0]?.pnl).toBeCloseTo(6_000_000 / 505 - 5_000_000 / 500 - 1_000_000 / 480, 6);
});

it('a deposit on the first day is no flow, in any currency', () => {
  const doc = holding([]);
  Object.assign(doc, { ops: [createOperation(TODAY, 'deposit', { asset: 'KZT', qty: 5_000_000, price: 1 / 480 })] });
  const live = createLiveView(computeDiaryOn(doc, TODAY), {}, TODAY, NO_BITCOIN_AND_USDC_PRICES);
  expect([getNetInflowInCurrency(live, 'USD'), getNetInflowInCurrency(live, 'KZT')]).toEqual([0, 0]);
});

it('a withdrawal of dollars and an equal deposit of tenge on one day count as an exchange at the deposit’s rate', () => {
  const doc = holding([500, 512].map((KZT, i) => createClosedDay(`2024-03-0${4 + i}`, {}, { fxs: { KZT } })));
  doc.ops.push(createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 2000 }));
  for (const d of ['2024-03-05', TODAY]) {
    doc.ops.push(createOperation(d, 'withdraw', { asset: 'USDT', qty: 1000 }));
    doc.ops.push(createOperation(d, 'deposit', { asset: 'KZT', qty: 480_000, price: 1000 / 480_000 }));
  }
  const computed = computeDiaryOn(doc, TODAY);
  const all = [...computed.views, createLiveView(computed, {}, TODAY, NO_BITCOIN_AND_USDC_PRICES)];
  // The withdrawn dollars were worth 32,000 tenge more than the deposit. Each of the 2000 dollars held before gained 12
  // tenge, and the deposited tenge gained none.
  expect(all.map((view) => getNetInflowInCurrency(view, 'KZT'))).toEqual([5_000_000 + 2000 * 500, -32_000, -32_000]);
  expect(all.slice(1).map(({ cur: currency }) => currency['KZT']?.pnl)).toEqual([expect.closeTo(24_000, 4), 0]);
});

it.each<Partial<NewOperation>>([
  { asset: 'KZT', qty: 1_000_000 },
  { asset: 'ETH', qty: 500, cur: 'KZT', rub: 1_000_000, rubRate: 2000 },
])(
  'a deposit without a price is valued at the exchange rate of its day, also when the day is closed later: %o',
  (fields) => {
    const doc = holding([createClosedDay('2024-03-04', {}, { fxs: { KZT: 500 } })]);
    doc.ops.push(createOperation('2024-03-05', 'deposit', fields));
    const computed = appendClosedDayToDocument(
      computeDiaryOn(doc, TODAY),
      createClosedDay('2024-03-05', {}, { fxs: { KZT: 520 } }),
      NO_BITCOIN_AND_USDC_PRICES,
      TODAY,
    );
    expect(computed.views[1]?.flow).toBeCloseTo(1_000_000 / 520, 9);
  },
);

it.each<[string, OperationType, Partial<NewOperation>]>([
  ['deposited for', 'deposit', { asset: 'ETH', qty: 500, cur: 'KZT', rub: 1_000_000, rubRate: 2000 }],
  ['converted from', 'transfer', { asset: 'KZT', qty: 1_000_000, toAsset: 'ETH', toQty: 500 }],
])('an asset %s tenge is worth what was paid until its market price is known', (_, type, fields) => {
  const days = [4, 5, 6].map((n) => createClosedDay(`2024-03-0${n}`, n === 6 ? { ETH: 9 } : {}, { fxs: { KZT: 500 } }));
  const doc = holding(days);
  doc.ops.push(createOperation('2024-03-05', type, fields));
  expect(computeDiaryOn(doc, TODAY).views.map(({ pnl }) => pnl)).toEqual([0, 0, 500 * (9 - 2000 / 500)]);
});

it('tenge for which an asset was sold have cost what they were worth, also while the asset’s price of that day is unknown', () => {
  const days = [4, 5, 6].map((n) => createClosedDay(`2024-03-0${n}`, n === 6 ? { ETH: 9 } : {}, { fxs: { KZT: 500 } }));
  const doc = holding(days);
  doc.ops = [
    createOperation('2024-03-04', 'deposit', { asset: 'ETH', qty: 500, price: 3 }),
    createOperation('2024-03-05', 'transfer', { asset: 'ETH', qty: 500, toAsset: 'KZT', toQty: 1_000_000 }),
  ];
  const { KZT, ETH } = getCostBasis(computeDiaryOn(doc, TODAY));
  expect([KZT?.cost, ETH?.sold?.proceeds.cost]).toEqual([2000, 2000]);
});

it('a share that is quoted in tenge doesn’t follow the dollar on days without a price, nor today without a quote', () => {
  const days = [500, 520, 480, 510].map((KZT, i) =>
    createClosedDay(`2024-03-0${3 + i}`, i % 3 === 0 ? { KSPI: 50_000 / KZT } : {}, { fxs: { KZT } }),
  );
  const doc = holding(days);
  doc.assets.push(createCoin('KSPI', { source: 'tv', tv: 'KASE:KSPI', cur: 'KZT', sym: null }));
  doc.ops = [
    createOperation('2024-03-03', 'deposit', { asset: 'KSPI', qty: 10, price: 100 }),
    // Nobody knows what the share cost on this day.
    createOperation('2024-03-04', 'deposit', { asset: 'KSPI', qty: 10 }),
  ];
  const computed = computeDiaryOn(doc, TODAY);
  const views = [...computed.views, createLiveView(computed, {}, TODAY, NO_BITCOIN_AND_USDC_PRICES)];
  expect(views.map(tengeOf)).toEqual([500_000, ...Array(4).fill(expect.closeTo(1_000_000, 6))]);
});

it('a closed day without an exchange rate uses the last rate received on that day, and so does the next morning', () => {
  const days = [
    createClosedDay('2024-03-05', {}, { fx: 90, fxs: { KZT: 500 } }),
    createClosedDay('2024-03-06', {}, { fx: null }),
  ];
  const ratesWith = (ts: number) => {
    const doc = { ...holding(days), ops: [createOperation('2024-03-05', 'deposit', { asset: 'USDT', qty: 1000 })] };
    const word = { value: 512, date: TODAY, ts };
    Object.assign(doc.settings, { fxMode: 'cbr', fxLive: { KZT: { cb: word } }, fxCbr: { ...word, value: 92 } });
    const computed = computeDiaryOn(doc, TODAY);
    return [...computed.views, createLiveView(computed, {}, TODAY, NO_BITCOIN_AND_USDC_PRICES)]
      .slice(1)
      .map(({ fx, fxs }) => [fx, fxs?.['KZT']]);
  };
  const known = [[92, 512]];
  expect(ratesWith(getMomentAtTimeOfDay('2024-03-06', '22:10'))).toEqual([...known, ...known]);
  // A rate that was received today doesn't apply to the closed day.
  expect(ratesWith(getMomentAtTimeOfDay(TODAY, '07:00'))).toEqual([[90, 500], ...known]);
});

const worth = ({ views }: ComputedDiary) => views.map(({ usd }) => usd);

it('the first known exchange rate also values the days before it, as in a full rebuild', () => {
  const day = createClosedDay('2024-03-06', {}, { fxs: { KZT: 520 } });
  const days = ['2024-03-04', '2024-03-05'].map((d) => createClosedDay(d, {}));
  const doc = createDiary({
    ops: [createOperation('2024-03-04', 'deposit', { asset: 'KZT', qty: 5_000_000, price: 1 / 480 })],
    days,
  });
  doc.assets.push(tenge);
  const anew = worth(computeDiaryOn({ ...doc, days: [...days, day] }, TODAY));
  expect(worth(appendClosedDayToDocument(computeDiaryOn(doc, TODAY), day, NO_BITCOIN_AND_USDC_PRICES, TODAY))).toEqual(
    anew,
  );
});

it('a currency just added to the assets is valued at the exchange rate of the day at once', () => {
  const doc = createDiary({ days: [createClosedDay('2024-03-04', {}, { fxs: { KZT: 500 } })] });
  const index = new DiaryIndex(doc);
  doc.assets.push(tenge);
  expect(index.getDefaultPrice('KZT', '2024-03-04')).toBe(1 / 500);
});

it('bitcoin keeps its amount and earns nothing in bitcoin, also on days with another bitcoin price or none', () => {
  const days = [
    createClosedDay('2024-03-04', { BTC: 50_000 }, { btcPx: 50_020 }),
    createClosedDay('2024-03-05', {}, { btcPx: 53_000 }),
    createClosedDay('2024-03-06', {}, { btcPx: null }),
  ];
  const doc = createDiary({ ops: [createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 0.2 })], days });
  doc.settings.curList = ['USD', 'BTC'];
  const computed = computeDiaryOn(doc, TODAY);
  const views = [
    ...computed.views,
    createLiveView(computed, { BTC: { p: 51_000 } }, TODAY, NO_BITCOIN_AND_USDC_PRICES),
  ];
  expect(views.map(({ btc }) => btc)).toEqual(Array(4).fill(expect.closeTo(0.2, 12)));
  expect(views.slice(1).map(({ cur: currency }) => currency['BTC']?.pnl)).toEqual([0, 0, 0]);
});
