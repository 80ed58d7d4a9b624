/** Adds market prices to a snapshot: current prices, and closing prices of the days of its events. */
import { ensureExchangeRate } from '../../app/rates/fx-rates';
import { fetchPastExchangeRates } from '../../app/rates/past-rates';
import { engine } from '../../diary/engine';
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { getDayOfMoment } from '../../foundation/time/clock';
import { addDays, getToday, getStartOfDay, formatIsoDay } from '../../foundation/time/days';
import { DAY, MINUTE, SECOND } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import { runJobsInParallel } from '../../market/requests/job-pool';
import { rejectOutliers } from '../../market/average/average';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { fetchHourlyCandlesSplitAtMidnight } from '../../market/portfolio/split-midnight-hours';
import type { Instrument } from '../../market/types';
import { createHolding, FIAT_CODES, DOLLAR_LIKE_CURRENCIES } from '../connection/coins';
import { findConnectionType, getPriceExchangeId, getPricePairSymbol } from '../connection/exchanges';
import type { DailyClosingPrice, Holding, LinkedAccountSnapshot, Trade } from '../connection/types';

const MAX_PARALLEL = 3;
const RETRY_DELAY = 3 * SECOND;

async function fetchPrice(connection: AccountConnection, { code, src, sym }: Holding): Promise<number> {
  if (!FIAT_CODES.has(code)) return ex.price(ex.marketKey(src ?? getPriceExchangeId(connection), sym));
  await ensureExchangeRate(code);
  return 1 / (engine.rate(code) ?? Infinity);
}

/**
 * Fetches current prices and stores them in the given holdings: in those that have none, or in all if the prices of the
 * exchange may be old. Dollars and stablecoins are skipped. If no price is available, the old one is kept.
 */
export async function fetchHoldingPrices(connection: AccountConnection, holdings: Holding[]): Promise<Holding[]> {
  const replacesPrices = findConnectionType(connection.ex)?.hasOldPrices;
  const wanted = holdings.filter(({ kind, px }) => kind !== 'cash' && (replacesPrices || !px));
  await Promise.allSettled(
    wanted.map(async (holding) => {
      const price = await fetchPrice(connection, holding);
      if (price > 0) holding.px = price;
    }),
  );
  return holdings;
}

/**
 * Returns the coins that were deposited or withdrawn today and are no longer held. They need a current price, because
 * today has no closing price yet.
 */
export function listUnheldCoinsTransferredToday(
  connection: AccountConnection,
  { at, holdings, moves }: LinkedAccountSnapshot,
): Holding[] {
  const held = new Set(holdings.map(({ code }) => code));
  const gone = moves.flatMap(({ code, ts }) =>
    !held.has(code) && getDayOfMoment(ts) === getDayOfMoment(at) ? code : [],
  );
  return [...new Set(gone)].map((code) =>
    createHolding(code, 0, getPricePairSymbol(connection, code), getPriceExchangeId(connection)),
  );
}

/**
 * Returns the coins of a trade whose prices must be fetched. A trade against dollars or a dollar stablecoin already
 * contains the price of the traded coin, so only a fee in another coin needs one.
 */
function listCoinsToPrice({ base, quote, fee, feeCcy }: Trade): string[] {
  if (!DOLLAR_LIKE_CURRENCIES.has(quote)) return [base, quote];
  return fee && feeCcy !== base ? [feeCcy] : [];
}

/** Returns the coins whose past prices are needed, each with the earliest time for which its price is needed. */
function findPriceStarts({
  at,
  deep,
  from = at,
  holdings,
  moves,
  trades,
}: LinkedAccountSnapshot): Map<string, EpochMilliseconds> {
  const events = [
    ...moves,
    ...trades.flatMap((trade) => listCoinsToPrice(trade).map((code) => ({ code, ts: trade.ts }))),
  ];
  // In a whole history, every coin may have an opening balance or an inferred withdrawal.
  const held = holdings.toSorted((a, b) => b.qty * (b.px ?? 0) - a.qty * (a.px ?? 0));
  if (deep)
    events.push(...[...held, ...trades.map(({ base: code }) => ({ code }))].map(({ code }) => ({ code, ts: from })));
  const first = new Map<string, EpochMilliseconds>();
  for (const { code, ts } of events)
    if (code && !DOLLAR_LIKE_CURRENCIES.has(code)) first.set(code, Math.min(ts, first.get(code) ?? ts));
  return new Map([...first].filter(([, ts]) => getDayOfMoment(ts) < getDayOfMoment(at)));
}

const isUtcMidnight = (t: EpochMilliseconds): boolean => getStartOfDay(formatIsoDay(new Date(t))) % DAY === 0;

/**
 * Returns the closing prices at the user's midnight, because the diary also closes its days then. Daily candles of
 * exchanges end at midnight UTC, so hourly prices are used for other time zones.
 */
async function fetchCloses(instrument: Instrument, from: EpochMilliseconds): Promise<DailyClosingPrice[]> {
  const now = Date.now();
  if (isUtcMidnight(from) && isUtcMidnight(now)) return candles.range(instrument, '1D', from, now + 1);
  const days = new Map<EpochMilliseconds, DailyClosingPrice>();
  for (const { t, c } of await fetchHourlyCandlesSplitAtMidnight(
    (tf, ...span) => candles.range(instrument, tf, ...span),
    from,
    now + 1,
  )) {
    const day = getStartOfDay(formatIsoDay(new Date(t)));
    days.set(day, { t: day, c });
  }
  return [...days.values()];
}

async function fetchCurrencyCloses(code: string, from: EpochMilliseconds): Promise<DailyClosingPrice[]> {
  const days: string[] = [];
  for (let day = getDayOfMoment(from); day < getToday(); day = addDays(day, 1)) days.push(day);
  return [...(await fetchPastExchangeRates(code, days))]
    .map(([day, { rate }]) => ({ t: getStartOfDay(day), c: 1 / rate }))
    .toSorted((a, b) => a.t - b.t);
}

/**
 * Whether the fetched past prices belong to another coin with the same ticker. This is assumed if the latest past price
 * is far from the current price. Returns false if the latest past price is more than two days old, or if the current
 * price isn't known.
 */
async function isOtherCoin(
  connection: AccountConnection,
  { holdings }: LinkedAccountSnapshot,
  code: string,
  last: DailyClosingPrice | undefined,
): Promise<boolean> {
  if (!last || isOlderThan(last.t, 2 * DAY)) return false;
  const knownPrice = holdings.find((holding) => holding.code === code)?.px;
  const price =
    knownPrice ||
    (await ex.price(ex.marketKey(getPriceExchangeId(connection), getPricePairSymbol(connection, code))).catch(() => 0));
  return price > 0 && rejectOutliers([price, last.c], Number).length === 0;
}

/**
 * Fetches the closing prices for the events and opening balances of a snapshot. Each failed coin is tried a second
 * time, and the function gives up only after a minute without new prices. Without a closing price, an opening balance
 * or a trade between two coins has only the price that the diary finds for its day later.
 */
export async function fetchClosingPricesForAccountEvents(
  connection: AccountConnection,
  snapshot: LinkedAccountSnapshot,
): Promise<Map<string, DailyClosingPrice[]>> {
  const closes = new Map<string, DailyClosingPrice[]>();
  const wanted = [...findPriceStarts(snapshot)];
  return new Promise((done) => {
    const end = (): void => done(closes);
    let timer = setTimeout(end, MINUTE);
    const read = async ([code, first]: (typeof wanted)[number]): Promise<void> => {
      const from = Math.max(first, snapshot.from ?? 0) - 2 * DAY;
      const days = FIAT_CODES.has(code)
        ? await fetchCurrencyCloses(code, from)
        : await fetchCloses(
            candles.instrument(getPriceExchangeId(connection), getPricePairSymbol(connection, code)),
            from,
          );
      const known = days.filter(({ c }) => c > 0);
      if (!FIAT_CODES.has(code) && (await isOtherCoin(connection, snapshot, code, known.at(-1)))) return;
      closes.set(code, known);
      clearTimeout(timer);
      timer = setTimeout(end, MINUTE);
    };
    const readAll = async (): Promise<void> => {
      await runJobsInParallel(wanted, MAX_PARALLEL, read);
      const failing = wanted.filter(([code]) => !closes.has(code));
      if (failing.length > 0) await sleep(RETRY_DELAY);
      await runJobsInParallel(failing, MAX_PARALLEL, read);
      clearTimeout(timer);
      end();
    };
    void readAll();
  });
}
