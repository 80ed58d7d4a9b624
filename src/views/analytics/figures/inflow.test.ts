import { expect, it } from 'vitest';
import { liveView } from '../../../diary/days/live';
import { bookOf, closed, coin, diary, op } from '../../../diary/fixture';
import { flowItems, inflowAdj } from '../../../diary/ledger/flows';
import { NO_MARKET } from '../../../diary/rates/market-now';
import { inCur } from '../../../diary/rates/rates';
import { sum } from '../../../foundation/lists';
import { dailyInflow, inflowBuckets } from './inflow';

const TODAY = '2024-03-07';
const EVER = { from: null, to: null };

it.each([[['2024-03-05', '2024-03-06']], [[]]])('tenge are so many tenge, also those from before %j', (days) => {
  const tenge = { asset: 'KZT', qty: 1_000_000, price: 1 / 480, fund: 'ext' };
  const ops = ['2024-01-02', '2024-03-06', TODAY].map((d) => op(d, 'buy', tenge));
  const doc = diary({ ops, days: days.map((d) => closed(d, {}, { fxs: { KZT: 500 } })) });
  doc.assets.push(coin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null }));
  Object.assign(doc.settings, { curList: ['USD', 'KZT'], fiats: { KZT: { src: 'manual', manual: 510 } } });
  const book = bookOf(doc, TODAY);
  const flows = { flowItems: flowItems.bind(null, book), inflowAdj: () => inflowAdj(book) };
  const inflow = dailyInflow([...book.views, liveView(book, {}, TODAY, NO_MARKET)], flows);
  const months = inflowBuckets(inflow, EVER, 'M', (usd, view) => inCur(view, usd, 'KZT'), 'KZT');
  expect(months.map(({ b }) => b)).toEqual(['2024-01-01', '2024-03-01']);
  expect(sum(months, ({ inn }) => inn)).toBeCloseTo(3_000_000, 4);
});
