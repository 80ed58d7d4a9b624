/**
 * A diary in the format of an early version of the app. It has kinds of operations that can't be entered any more, and
 * it stores changes of a category's holdings with the category instead of as operations.
 */
import type { Device } from '../device/device';
import { dayAfter, daysBetween, endOf } from '../reference/days';
import type { LedgerEntry, UnitsChange } from '../reference/reference-ledger';
import { getCoinPrice } from '../world/prices';
import { getOfficialRate } from '../world/currencies';
import { MAIN_STABLECOIN } from './operation-actions';
import type { Portfolio } from './user-portfolios';

const CASH_FUND = 'Валютный фонд';
const COINS = 'Монеты';
const TRADING = 'Трейдинг';
const DIARY_DAYS = 20;

const getPriceOn = (coin: string, day: string): number => getCoinPrice(coin, endOf(day));

const createDollarChange = (cat: string, units: number): UnitsChange => ({ asset: MAIN_STABLECOIN, cat, units });
const createAsset = (id: string, cat: string) => ({ id, ticker: id, name: id, cat, color: '#F7931A', archived: false });
const createCoin = (id: string) => ({
  ...createAsset(id, COINS),
  sym: `${id}USDT`,
  source: 'aggregate',
  kind: 'market',
});

/**
 * An operation of the old diary: the number of days since the first operation, the stored fields, the changes in
 * holdings, and the dollars brought in.
 */
type Row = readonly [after: number, stored: object, moves: readonly UnitsChange[], money?: number];

function listOldOperations(dayOf: (after: number) => string): readonly Row[] {
  const btc = getPriceOn('BTC', dayOf(2));
  const eth = getPriceOn('ETH', dayOf(10));
  return [
    [
      0,
      { type: 'deposit', asset: MAIN_STABLECOIN, qty: 10_000, price: 1, cat: CASH_FUND },
      [createDollarChange(CASH_FUND, 10_000)],
      10_000,
    ],
    [
      2,
      { type: 'buy', asset: 'BTC', qty: 0.05, price: btc, fund: MAIN_STABLECOIN, cat: COINS, payCat: CASH_FUND },
      [{ asset: 'BTC', cat: COINS, units: 0.05 }, createDollarChange(CASH_FUND, -0.05 * btc)],
    ],
    [
      4,
      { type: 'realloc', fromCat: CASH_FUND, toCat: TRADING, value: 2000 },
      [createDollarChange(CASH_FUND, -2000), createDollarChange(TRADING, 2000)],
    ],
    // The first valuation counts as a gain; the second one was paid for by the cash fund.
    [
      6,
      { type: 'valuation', cat: TRADING, value: 2150, income: true, stable: MAIN_STABLECOIN },
      [createDollarChange(TRADING, 150)],
    ],
    [
      8,
      { type: 'valuation', cat: TRADING, value: 2300, stable: MAIN_STABLECOIN },
      [createDollarChange(TRADING, 150), createDollarChange(CASH_FUND, -150)],
    ],
    // The operation is empty here, because the old format stored it with the category.
    [10, {}, [{ asset: 'ETH', cat: TRADING, units: 0.5 }, createDollarChange(TRADING, -0.5 * eth)]],
    [11, { type: 'note', note: 'Тихий день' }, []],
  ];
}

function createOldFile(today: string, stored: readonly object[], composed: string): object {
  const eth = getPriceOn('ETH', composed);
  return {
    schema: 2,
    settings: { curList: ['USD', 'RUB', 'BTC'], fiats: {}, fxMode: 'bestchange' },
    assets: [{ ...createAsset(MAIN_STABLECOIN, CASH_FUND), kind: 'cash' }, createCoin('BTC'), createCoin('ETH')],
    categories: [
      { name: CASH_FUND, plan: 0, color: '#26A17B', fund: true },
      { name: COINS, plan: 0, color: '#F7931A' },
      {
        name: TRADING,
        plan: 0,
        color: '#7B61FF',
        partsHist: [{ d: composed, t: endOf(composed) - 1, parts: [{ asset: 'ETH', q: 0.5 }], ref: { ETH: eth } }],
      },
    ],
    days: daysBetween(dayAfter(today, -DIARY_DAYS), dayAfter(today, -1)).map((d) => ({
      d,
      src: 'auto',
      assets: { BTC: { p: getPriceOn('BTC', d) }, ETH: { p: getPriceOn('ETH', d) } },
      fx: getOfficialRate('RUB', d),
      btcPx: getPriceOn('BTC', d),
    })),
    ops: stored,
  };
}

/**
 * Restores the old diary as a backup in the current version of the app, and adds its operations to the reference
 * ledger.
 */
export async function importOldDiary(device: Device, { truth }: Portfolio, today: string): Promise<void> {
  const dayOf = (after: number): string => dayAfter(today, after - DIARY_DAYS);
  const all = listOldOperations(dayOf);
  const stored = all.flatMap(([after, fields], place) => {
    const d = dayOf(after);
    return 'type' in fields ? [{ id: `old${place}`, d, t: endOf(d) - 1, ...fields }] : [];
  });
  await device.openApp();
  await device.clock.advanceUntilDone(
    device.app.restoreBackup(JSON.stringify(createOldFile(today, stored, dayOf(10)))),
  );
  device.app.clearWatchedInstruments();
  await device.clock.advance(5000);
  for (const [place, [after, , moves, money = 0]] of all.entries()) {
    const day = dayOf(after);
    const entry: LedgerEntry = { day, at: endOf(day), moves, money };
    truth.entries.set(`old${place}`, entry);
  }
  device.closeApp();
}
