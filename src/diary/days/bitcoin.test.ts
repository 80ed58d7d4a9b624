import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation, USDT } from '../fixture';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import { addAsset, BITCOIN_PRICE_KEY, isBitcoin } from '../document/assets';
import type { ComputedDiary } from '../document/computed-diary';
import type { DayRecord, Operation } from '../types';
import {
  closeDay,
  markOutdatedDaysForRecheck,
  applyMoreReliableClosingPrices,
  findMissingClosingPrices,
} from './close-day';
import { createLiveView } from './live-view';

const TODAY = '2024-03-08';
const FUND = createCoin('BTC', { source: 'tv', tv: 'AMEX:BTC', cur: 'USD', sym: null });
const bought = createOperation('2024-03-05', 'deposit', { asset: 'BTC', qty: 100, price: 40 });

const holding = (ops: Operation[], days: DayRecord[], asset = FUND): ComputedDiary =>
  computeDiaryOn(createDiary({ assets: [{ ...USDT }, { ...asset }], ops, days }), TODAY);

describe('an asset with the id BTC that isn’t bitcoin, such as an exchange-traded fund,', () => {
  it('is not valued at bitcoin’s price on days that were closed before the fund was entered', () => {
    const days = ['2024-03-05', '2024-03-06'].map((d) => createClosedDay(d, {}, { btcPx: 50_000 }));
    const { views } = holding([bought], days);
    expect(views.map(({ usd, btc }) => [usd, btc])).toEqual([
      [4000, 0.08],
      [4000, 0.08],
    ]);
  });

  it.each([
    ['a fund', FUND],
    ['a coin that the user has selected in place of bitcoin', createCoin('BTC', { ticker: 'LTC', sym: 'LTCUSDT' })],
  ])('is converted to bitcoin at bitcoin’s own price, now and at each close: %s', (_, asset) => {
    const computed = holding([bought], [createClosedDay('2024-03-05', { BTC: 40 }, { btcPx: 50_000 })], asset);
    const live = createLiveView(
      computed,
      { BTC: { p: 42, ch24: 0.05 }, __BTC: { p: 60_000 } },
      TODAY,
      NO_BITCOIN_AND_USDC_PRICES,
    );
    expect([live.usd, live.btc]).toEqual([4200, 0.07]);
    const next = closeDay(computed, '2024-03-06', { BTC: 45 }, { btcPx: 60_000 }, NO_BITCOIN_AND_USDC_PRICES, TODAY);
    expect(next?.views.at(-1)).toMatchObject({ usd: 4500, btcPx: 60_000, btc: 0.075 });
  });

  it('has bitcoin’s price looked up again for days that an earlier version closed at the fund’s price', () => {
    const days = [
      createClosedDay('2024-03-05', { BTC: 40 }, { rules: 3 }),
      createClosedDay('2024-03-06', { BTC: 41 }, { btcPx: 61_500, rules: 3 }),
    ];
    const { doc } = holding([bought], days);
    expect([markOutdatedDaysForRecheck(doc), markOutdatedDaysForRecheck(doc)]).toEqual([1, 0]);
    const missing = findMissingClosingPrices(computeDiaryOn(doc, TODAY)).filter(({ seen }) => !seen);
    expect(missing).toEqual([{ d: '2024-03-05', id: BITCOIN_PRICE_KEY }]);
    applyMoreReliableClosingPrices(
      computeDiaryOn(doc, TODAY),
      missing.map((one) => ({ ...one, p: 50_000, final: true })),
    );
    expect(computeDiaryOn(doc, TODAY).views.map(({ btc }) => btc)).toEqual([0.08, 4100 / 61_500]);
  });

  it('gets another id, so that bitcoin itself can have the id BTC later', () => {
    const doc = createDiary({ assets: [{ ...USDT }] });
    const fund = addAsset(doc, { ticker: 'BTC', source: 'tv', tv: 'AMEX:BTC' });
    const itself = addAsset(doc, { ticker: 'BTC', source: 'aggregate', sym: 'BTCUSDT' });
    expect([fund, itself].map((one) => [one.id, one.ticker, isBitcoin(one)])).toEqual([
      ['BTC-AMEX', 'BTC', false],
      ['BTC', 'BTC', true],
    ]);
  });

  it('counts as bitcoin itself if the user has typed a bitcoin pair as its symbol, and its days stay unchanged', () => {
    const days = [createClosedDay('2024-03-05', { BTC: 50_000 }, { rules: 3 })];
    const { doc, views } = holding([bought], days, { ...FUND, tv: 'BITSTAMP:BTCUSD' });
    expect([markOutdatedDaysForRecheck(doc), views[0]?.btc]).toEqual([0, 100]);
  });
});
