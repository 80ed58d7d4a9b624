/**
 * Reads a Binance account: its holdings, new trades, deposits and withdrawals. The ids of the last trades that were
 * read are stored in the account connection, so other devices continue from them.
 */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { MINUTE } from '../../foundation/time/durations';
import { getQuantityRoundingTolerance, NEGLIGIBLE_QUANTITY } from '../connection/coins';
import { getExchangeErrorCode, isTransient } from '../connection/errors';
import { parseNumbersOrZero, parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { MAX_TRANSIT_TIME, getNextSyncPeriodStart } from '../connection/account-connection';
import { createRateLimiter, runJobsUntilFailure } from '../connection/rate-limit';
import type { SignedFetch, Holding, LinkedAccountSnapshot, Trade } from '../connection/types';
import { fetchBinanceSpotHoldings } from './account';
import { fetchDepositsAndWithdrawalsWithin89Days, fetchYearOfDepositsAndWithdrawals } from './deposits-withdrawals';
import { findPreviouslyHeldCoins } from './previously-held-coins';
import { type TradingPair, parsePairSymbolOrEmpty, type PairPrices, listPairsOfCoin } from './pairs';
import { calculateAverageCost, fetchAccountTradesFromId } from './trades';
import { type RefusedLists, fetchInternalTransfers } from './internal-transfers';

/**
 * How many pages of trades are requested per minute at most; further requests wait. Each page counts 20 towards
 * Binance's limit of 6,000 per minute and IP address, and the app's price requests count towards the same limit.
 */
const MAX_PAGES_PER_MINUTE = 200;
const MAX_UNKNOWN_SYMBOLS = 300;
/**
 * After this time without a sync, deposits and withdrawals are requested even if no balance has changed, because money
 * may have come and gone in between.
 */
const MAX_UNCHECKED_TIME = 15 * MINUTE;

export const createTradePageLimiter = (): (() => Promise<void>) => createRateLimiter(MAX_PAGES_PER_MINUTE, MINUTE);

export interface BinanceReadingOptions {
  signedFetch: SignedFetch;
  prices: PairPrices | Promise<PairPrices>;
  refusedLists?: RefusedLists;
  /**
   * Waits until another page of trades may be requested. Pass the same limiter to all readings on a device, because
   * Binance counts requests by IP address. Without it, the reading has a limiter of its own.
   */
  waitForPage?: () => Promise<void>;
  /** Called with the progress of reading the trades, from 0 to 1. */
  onProgress?: (part: number) => void;
}

/** The coins whose quantity has changed since the last reading. */
function findChangedCoins(held: readonly Holding[], before: ReadonlyMap<string, number>): string[] {
  const changed = held.filter(
    ({ code, qty }) => Math.abs(qty - (before.get(code) ?? Infinity)) > getQuantityRoundingTolerance(qty),
  );
  const gone = [...before].filter(
    ([code, qty]) => qty > NEGLIGIBLE_QUANTITY && !held.some((holding) => holding.code === code),
  );
  return [...changed.map(({ code }) => code), ...gone.map(([code]) => code)];
}

/**
 * Fetches the new trades of the `wanted` pairs. `cursors` has the id of the last trade that was read for each pair, and
 * is updated; all trades of a pair without an id are fetched. Symbols that Binance doesn't know are added to `unknown`.
 */
async function fetchNewTrades(
  { signedFetch, waitForPage = createTradePageLimiter(), onProgress }: BinanceReadingOptions,
  wanted: readonly TradingPair[],
  cursors: Map<string, number>,
  unknown: Set<string>,
): Promise<Trade[]> {
  const limitedFetch: SignedFetch = (request) => waitForPage().then(() => signedFetch(request));
  const each = [...new Map(wanted.map((pair) => [pair.sym, pair])).values()].filter(({ sym }) => !unknown.has(sym));
  let read = 0;
  const found = await runJobsUntilFailure(each, 3, async (pair) => {
    onProgress?.(read++ / each.length);
    const cursor = cursors.get(pair.sym) ?? -1;
    try {
      const list = await fetchAccountTradesFromId(limitedFetch, pair, cursor + 1);
      cursors.set(
        pair.sym,
        list.reduce((last, { n = -1 }) => Math.max(last, n), cursor),
      );
      return list;
    } catch (error) {
      if (getExchangeErrorCode(error) !== 'binance-1121') throw error;
      unknown.add(pair.sym);
      return [];
    }
  });
  return found.flat();
}

/**
 * Returns the average cost of each coin in dollars at the time `from`, where the history of deposits and withdrawals
 * begins. The trades reach further back, so the cost can be calculated from them. 0 means that it isn't known.
 */
function calculateCostsBefore(all: readonly Trade[], from: EpochMilliseconds): Map<string, number> {
  const earlier = all.filter(({ ts }) => ts < from);
  return new Map(
    [...new Set(earlier.map(({ base }) => base))].map((code) => [code, calculateAverageCost(earlier, code) ?? 0]),
  );
}

async function fetchAllMoves({ signedFetch, refusedLists }: BinanceReadingOptions, at: EpochMilliseconds) {
  const { moves: own, refused: sentBack, from, ok } = await fetchYearOfDepositsAndWithdrawals(signedFetch, at);
  const between = (await fetchInternalTransfers(signedFetch, from, at, refusedLists)).moves;
  return { moves: [...own, ...between], refused: sentBack, from, movesOk: ok };
}

/**
 * Fetches the deposits, withdrawals and transfers since the last reading. If this fails temporarily, the balances are
 * still used, and `unread` makes the next reading try again.
 */
async function fetchRecentMoves(
  { signedFetch, refusedLists }: BinanceReadingOptions,
  since: EpochMilliseconds,
  at: EpochMilliseconds,
): Promise<Pick<LinkedAccountSnapshot, 'moves' | 'refused'> & { unread?: EpochMilliseconds }> {
  let own: Pick<LinkedAccountSnapshot, 'moves' | 'refused'> = { moves: [] };
  try {
    // Late deposits and refused withdrawals have the time at which they were requested, so the span begins earlier.
    own = await fetchDepositsAndWithdrawalsWithin89Days(signedFetch, since - MAX_TRANSIT_TIME, at);
    const between = (await fetchInternalTransfers(signedFetch, since, at, refusedLists)).moves;
    return { moves: [...own.moves, ...between], refused: own.refused };
  } catch (error) {
    if (!isTransient(error)) throw error;
    return { ...own, unread: since };
  }
}

export async function fetchBinanceSnapshot(
  options: BinanceReadingOptions,
  connection: AccountConnection,
  readAt: EpochMilliseconds,
  isWholeHistory: boolean,
): Promise<LinkedAccountSnapshot> {
  const [held, px] = await Promise.all([fetchBinanceSpotHoldings(options.signedFetch, options.prices), options.prices]);
  const allMoves = isWholeHistory ? await fetchAllMoves(options, readAt) : null;
  const changed = findChangedCoins(held, parseNumbersOrZero(connection.bal));
  const since = Math.min(
    getNextSyncPeriodStart(connection),
    parseNonNegativeNumberOrZero(connection.unread) || Infinity,
  );
  const isDue =
    changed.length > 0 ||
    connection.unread ||
    readAt - parseNonNegativeNumberOrZero(connection.lastOk) > MAX_UNCHECKED_TIME;
  const mustFetchMoves = !allMoves && since > 0 && isDue;
  const recent = mustFetchMoves ? await fetchRecentMoves(options, since, readAt) : null;
  // A coin that was bought and withdrawn since the last reading isn't in the balances, so it is found by its
  // withdrawal.
  const passed = recent?.moves.flatMap(({ code, ts }) => (ts > since && !changed.includes(code) ? code : [])) ?? [];
  const moved = allMoves
    ? [
        ...[...held, ...allMoves.moves].map(({ code }) => code),
        ...changed,
        ...(await findPreviouslyHeldCoins(options.signedFetch)),
      ]
    : [...changed, ...passed];

  // A coin that was bought and sold since the last reading has only changed the balance of the coin that paid for it.
  const traded = [...parseNumbersOrZero(connection.cur)].flatMap(([sym, last]) =>
    last >= 0 ? parsePairSymbolOrEmpty(sym) : [],
  );
  const wanted = [
    // Trades that a whole history lacks aren't read later, so it doesn't depend on the public list of pairs.
    ...moved.flatMap((code) => listPairsOfCoin(code, px, isWholeHistory)),
    ...traded.filter(({ q }) => isWholeHistory || moved.includes(q)),
  ];
  const cursors = parseNumbersOrZero(isWholeHistory ? null : connection.cur);
  const unknown = new Set(Array.isArray(connection.bad) ? connection.bad : []);
  const found = await fetchNewTrades(options, wanted, cursors, unknown);

  return {
    at: readAt,
    holdings: held,
    // Trades made during the reading are dated to its beginning, because the next reading won't return them again.
    trades: found.map((trade) => (trade.ts > readAt ? { ...trade, ts: readAt } : trade)),
    moves: recent?.moves ?? [],
    refused: recent?.refused ?? [],
    ...(allMoves && { ...allMoves, deep: isWholeHistory, costs: calculateCostsBefore(found, allMoves.from) }),
    commit(into) {
      into.cur = Object.fromEntries(cursors);
      // Without the public list, pairs were requested that may not exist yet, and that mustn't be skipped later.
      if (px) into.bad = [...unknown].slice(-MAX_UNKNOWN_SYMBOLS);
      if (recent?.unread) into.unread = recent.unread;
      else {
        into.bal = Object.fromEntries(held.map(({ code, qty }) => [code, qty]));
        delete into.unread;
      }
    },
  };
}
