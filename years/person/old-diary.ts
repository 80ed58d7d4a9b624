/**
 * A diary in the format of an early version of the app, with kinds of operations that can't be entered any more and
 * another form for the holdings of a category.
 */
import type { Device } from '../device/device';
import { dayAfter, daysBetween, endOf } from '../truth/days';
import type { Entry, Move } from '../truth/ledger';
import { coinAt } from '../world/prices';
import { setOn } from '../world/currencies';
import { MONEY } from './deeds';
import type { Portfolio } from './portfolios';

const FUND = 'Валютный фонд';
const COINS = 'Монеты';
const TRADING = 'Трейдинг';
const DAYS = 20;

const price = (coin: string, day: string): number => coinAt(coin, endOf(day));

const dollars = (cat: string, units: number): Move => ({ asset: MONEY, cat, units });
const asset = (id: string, cat: string) => ({ id, ticker: id, name: id, cat, color: '#F7931A', archived: false });
const coin = (id: string) => ({ ...asset(id, COINS), sym: `${id}USDT`, source: 'aggregate', kind: 'market' });

/**
 * An operation as it was stored, with the number of days since the first one, and the changes in holdings that it
 * caused.
 */
type Row = readonly [after: number, stored: object, moves: readonly Move[], money?: number];

function rows(dayOf: (after: number) => string): readonly Row[] {
  const btc = price('BTC', dayOf(2));
  const eth = price('ETH', dayOf(10));
  return [
    [0, { type: 'deposit', asset: MONEY, qty: 10_000, price: 1, cat: FUND }, [dollars(FUND, 10_000)], 10_000],
    [
      2,
      { type: 'buy', asset: 'BTC', qty: 0.05, price: btc, fund: MONEY, cat: COINS, payCat: FUND },
      [{ asset: 'BTC', cat: COINS, units: 0.05 }, dollars(FUND, -0.05 * btc)],
    ],
    [
      4,
      { type: 'realloc', fromCat: FUND, toCat: TRADING, value: 2000 },
      [dollars(FUND, -2000), dollars(TRADING, 2000)],
    ],
    // The first valuation counts as a gain; the second one was paid for by the cash fund.
    [6, { type: 'valuation', cat: TRADING, value: 2150, income: true, stable: MONEY }, [dollars(TRADING, 150)]],
    [8, { type: 'valuation', cat: TRADING, value: 2300, stable: MONEY }, [dollars(TRADING, 150), dollars(FUND, -150)]],
    // The old format stored this operation with the category.
    [10, {}, [{ asset: 'ETH', cat: TRADING, units: 0.5 }, dollars(TRADING, -0.5 * eth)]],
    [11, { type: 'note', note: 'Тихий день' }, []],
  ];
}

function file(today: string, stored: readonly object[], composed: string): object {
  const eth = price('ETH', composed);
  return {
    schema: 2,
    settings: { curList: ['USD', 'RUB', 'BTC'], fiats: {}, fxMode: 'bestchange' },
    assets: [{ ...asset(MONEY, FUND), kind: 'cash' }, coin('BTC'), coin('ETH')],
    categories: [
      { name: FUND, plan: 0, color: '#26A17B', fund: true },
      { name: COINS, plan: 0, color: '#F7931A' },
      {
        name: TRADING,
        plan: 0,
        color: '#7B61FF',
        partsHist: [{ d: composed, t: endOf(composed) - 1, parts: [{ asset: 'ETH', q: 0.5 }], ref: { ETH: eth } }],
      },
    ],
    days: daysBetween(dayAfter(today, -DAYS), dayAfter(today, -1)).map((d) => ({
      d,
      src: 'auto',
      assets: { BTC: { p: price('BTC', d) }, ETH: { p: price('ETH', d) } },
      fx: setOn('RUB', d),
      btcPx: price('BTC', d),
    })),
    ops: stored,
  };
}

/** Opens the old diary in today's app and adds its operations to the reference ledger. */
export async function takeUpOldDiary(device: Device, { truth }: Portfolio, today: string): Promise<void> {
  const dayOf = (after: number): string => dayAfter(today, after - DAYS);
  const all = rows(dayOf);
  const stored = all.flatMap(([after, fields], place) => {
    const d = dayOf(after);
    return 'type' in fields ? [{ id: `old${place}`, d, t: endOf(d) - 1, ...fields }] : [];
  });
  await device.look();
  await device.clock.during(device.app.restore(JSON.stringify(file(today, stored, dayOf(10)))));
  device.app.watchNothing();
  await device.clock.pass(5000);
  for (const [place, [after, , moves, money = 0]] of all.entries()) {
    const day = dayOf(after);
    const entry: Entry = { day, at: endOf(day), moves, money };
    truth.entries.set(`old${place}`, entry);
  }
  device.close();
}
