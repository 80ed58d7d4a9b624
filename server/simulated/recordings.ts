/** Large trades and liquidations as if somebody had written them down: they follow the moves of the price. */
import { setImmediate } from 'node:timers/promises';
import { HOUR, MINUTE } from '../../src/foundation/time/durations';
import type { BigTrade, TradeRecord } from '../market/big-trades';
import type { Liquidation, LiquidationRecord, Wanted } from '../market/liquidations';
import { type Future, FUTURES } from './coins';
import { chance, normal } from './random';

const KEEP_DAYS = 90;
const SMALLEST_TRADE = 50_000;
/**
 * Names that occur twice are drawn twice as often: Binance and Bybit each get a quarter of the
 * liquidations, the other four an eighth each.
 */
const EXCHANGES = ['binance', 'binance', 'bybit', 'bybit', 'okx', 'bitget', 'htx', 'gate'];
/**
 * An id is the time in milliseconds times this number, plus the coin's place in `FUTURES`. Places
 * must stay below it, or an id would run into the next millisecond.
 */
const COINS_AT_MOST = 100;

/** How wild an hour was: 1 is usual. Above 0 the price rose. */
function unrest({ path }: Future, start: number): { size: number; rise: number } {
  // A range of 0.8 % between low and high gives a size of 1, and 1.6 % gives 2.
  const { o, h, l, c } = path.bar(start, start + HOUR);
  return { size: (h / l - 1) / 0.008, rise: c - o };
}

/** To the minute, which costs a good deal less than to the second. */
function priceAt({ path }: Future, at: number): { price: number; rising: boolean } {
  // Follows a straight line through the minute's candle. If the minute opens at 100 and closes at
  // 106, the price after 20 seconds is 102.
  const minute = Math.floor(at / MINUTE) * MINUTE;
  const { o, c } = path.bar(minute, minute + MINUTE);
  return { price: o + ((c - o) * (at - minute)) / MINUTE, rising: c >= o };
}

/** What an event is like is drawn before its price is looked up, so that those not wanted cost little. */
function liquidationsOf(
  future: Future,
  place: number,
  start: number,
  { exchanges, side: wanted, min = 0 }: Wanted,
): Liquidation[] {
  // The seed depends only on the coin and the hour, so asking again gives the same events. Adding,
  // removing or reordering draws changes them all.
  const luck = chance(`${future.base}/liquidations/${start}`);
  const depth = Math.sqrt(future.turnover / 1e9);
  const { size, rise } = unrest(future, start);
  // With a turnover of 1e9, a usual hour and a draw of 0.5, this is 14 * 0.9 = 12.6, so 12 events.
  // An hour twice as wild has about 2.8 times as many, up to 60.
  const count = Math.floor(Math.min(60, depth * 14 * size ** 1.5 * (0.4 + luck())));
  const moments = new Set<number>();
  return Array.from({ length: count }, () => {
    const moment = Math.floor(luck() * HOUR);
    // The exponential makes most amounts modest and a few very large. At a depth of 1, half of
    // them are below about 9,000 dollars.
    const usd = Math.round(9000 * depth * Math.exp(normal(luck) * 1.5)) + 1;
    // Whoever bet on a rise is closed while the price falls.
    const side = rise < 0 === luck() < 0.8 ? 'long' : 'short';
    const ex = EXCHANGES[Math.floor(luck() * EXCHANGES.length)] ?? 'binance';
    return { moment, usd, side, ex } as const;
  }).flatMap(({ moment, usd, side, ex }) => {
    const unwanted = usd < min || (wanted && side !== wanted) || (exchanges && !exchanges.includes(ex));
    if (moments.has(moment)) return [];
    // Two events of a coin in the same millisecond would share an id, so the later draw is
    // dropped. Unwanted events also take their moment, which keeps the filters from changing which
    // of the others exist.
    moments.add(moment);
    const at = start + moment;
    return unwanted
      ? []
      : [
          {
            id: at * COINS_AT_MOST + place,
            at,
            sym: future.base,
            side,
            usd,
            price: priceAt(future, at).price,
            ex,
            pair: `${future.base}USDT`,
          },
        ];
  });
}

function tradesOf(future: Future, start: number): BigTrade[] {
  const luck = chance(`${future.base}/large/${start}`);
  const depth = Math.sqrt(future.turnover / 1e9);
  // The lower limit of 0.5 keeps some large trades in hours when the price hardly moves.
  const count = Math.floor(Math.min(120, depth * 30 * (0.4 + luck()) * Math.max(0.5, unrest(future, start).size)));
  // All moments are drawn and sorted before the other draws, so the trades come out in order of
  // time.
  return Array.from({ length: count }, () => Math.floor(luck() * HOUR))
    .toSorted((a, b) => a - b)
    .map((moment) => {
      const { price, rising } = priceAt(future, start + moment);
      // The added part is always positive, so no trade is below `SMALLEST_TRADE`. At a depth of 1,
      // a typical one is 110,000 dollars.
      const usd = Math.round(SMALLEST_TRADE + 60_000 * depth * Math.exp(normal(luck) * 1.2));
      // In a rising minute about 80 % of the trades are buys, otherwise about 20 %.
      return [start + moment, rising === luck() < 0.8 ? 'buy' : 'sell', price, usd, 1 + Math.floor(luck() * 30)];
    });
}

/** Making up months takes seconds: after every hour of them the server's other requests have their turn. */
async function* hours({ from, to, newestFirst }: Pick<Wanted, 'from' | 'to' | 'newestFirst'>): AsyncGenerator<number> {
  // Both ends are rounded down to full hours and included: 10:20 to 12:05 gives the hours starting
  // at 10:00, 11:00 and 12:00. Callers have to cut off what lies outside their range.
  const [first, last] = [Math.floor(from / HOUR) * HOUR, Math.floor(to / HOUR) * HOUR];
  for (let at = 0; at <= last - first; at += HOUR) {
    yield newestFirst ? last - at : first + at;
    await setImmediate();
  }
}

export function simulatedRecordings(clock: () => number = Date.now): TradeRecord & LiquidationRecord {
  // Moves on by an hour at each full hour, so it is calculated on every call.
  const since = () => Math.floor(clock() / HOUR) * HOUR - KEEP_DAYS * 24 * HOUR;
  return {
    since,
    keepDays: KEEP_DAYS,
    source: 'Binance Futures',
    smallest: SMALLEST_TRADE,
    async trades(coin, from, to) {
      const future = FUTURES.find(({ base }) => base === coin);
      if (!future) return [];
      const found: BigTrade[] = [];
      for await (const start of hours({ from: Math.max(from, since()), to, newestFirst: false })) {
        found.push(...tradesOf(future, start));
      }
      return found.filter(([t]) => t >= from && t <= to);
    },
    async *liquidations(wanted) {
      const { coin, newestFirst, after = 0, before = Infinity } = wanted;
      // An id tells its time.
      const from = Math.max(wanted.from, after / COINS_AT_MOST);
      const to = Math.min(wanted.to, before / COINS_AT_MOST, clock());
      for await (const hour of hours({ from, to, newestFirst })) {
        const events = FUTURES.flatMap((future, place) =>
          !coin || future.base === coin ? liquidationsOf(future, place, hour, wanted) : [],
        );
        // The events were made coin by coin. Ids sort by time first, and the hours already arrive
        // in the wanted direction, so sorting within the hour puts the whole stream in order. A
        // reader that stops early spares the remaining hours.
        events.sort((a, b) => (newestFirst ? b.id - a.id : a.id - b.id));
        yield* events.filter(({ id, at }) => at >= from && at <= to && id > after && id < before);
      }
    },
  };
}
