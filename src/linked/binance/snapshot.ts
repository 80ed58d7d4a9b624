/** One reading of a Binance account. Its cursors live in the link, so they travel with the portfolio. */
import type { AccountLink, EpochMilliseconds } from '../../diary/types';
import { MINUTE } from '../../foundation/time/durations';
import { getDustThreshold, EPS } from '../link/coins';
import { getLinkErrorCode, isTransient } from '../link/errors';
import { toNumberMap, parseNonNegativeNumber } from '../link/parse-fields';
import { MAX_TRANSIT_TIME, getReadingStart } from '../link/link';
import { createRateLimiter, poolFailFast } from '../link/rate-limit';
import type { SignedFetch, Holding, LinkedAccountSnapshot, Trade } from '../link/types';
import { holdings } from './account';
import { moves, movesDeep } from './deposits-withdrawals';
import { discoverCoins } from './discover-coins';
import { type TradingPair, parsePairSymbol, type PairPrices, pairs } from './pairs';
import { avgCost, trades } from './trades';
import { type RefusedLists, transfers } from './transfers';

/** A page of trades weighs 20 of the 6,000 that an address may spend in a minute, and the app's quotes want theirs. */
const PAGES_A_MINUTE = 200;
const UNKNOWN_KEPT = 300;
/** Since an earlier reading, money may have come, been traded and left again: the balances then say nothing of it. */
const AWAY = 15 * MINUTE;

export const createTradePageLimiter = (): (() => Promise<void>) => createRateLimiter(PAGES_A_MINUTE, MINUTE);

export interface BinanceSource {
  ask: SignedFetch;
  prices: PairPrices | Promise<PairPrices>;
  refused?: RefusedLists;
  /** The wait before each page of trades. All readings of a device share it, as Binance counts by address. */
  turn?: () => Promise<void>;
  /** Hears which part of the pairs has been read. */
  progress?: (part: number) => void;
}

/** The coins whose quantity isn't that of the last reading. */
function movedCoins(held: readonly Holding[], before: ReadonlyMap<string, number>): string[] {
  const changed = held.filter(
    ({ code, qty }) => Math.abs(qty - (before.get(code) ?? Infinity)) > getDustThreshold(qty),
  );
  const gone = [...before].filter(([code, qty]) => qty > EPS && !held.some((holding) => holding.code === code));
  return [...changed.map(({ code }) => code), ...gone.map(([code]) => code)];
}

/** Moves the cursors on, and adds to the symbols that Binance doesn't know. */
async function newTrades(
  { ask, turn = createTradePageLimiter(), progress }: BinanceSource,
  wanted: readonly TradingPair[],
  cursors: Map<string, number>,
  unknown: Set<string>,
): Promise<Trade[]> {
  const paced: SignedFetch = (request) => turn().then(() => ask(request));
  const each = [...new Map(wanted.map((pair) => [pair.sym, pair])).values()].filter(({ sym }) => !unknown.has(sym));
  let read = 0;
  const found = await poolFailFast(each, 3, async (pair) => {
    progress?.(read++ / each.length);
    const cursor = cursors.get(pair.sym) ?? -1;
    try {
      const list = await trades(paced, pair, cursor + 1);
      cursors.set(
        pair.sym,
        list.reduce((last, { n = -1 }) => Math.max(last, n), cursor),
      );
      return list;
    } catch (error) {
      if (getLinkErrorCode(error) !== 'binance-1121') throw error;
      unknown.add(pair.sym);
      return [];
    }
  });
  return found.flat();
}

/** Trades are given from the first one on, moves are not: the history begins with coins whose purchase is known. */
function costsBefore(all: readonly Trade[], from: EpochMilliseconds): Map<string, number> {
  const earlier = all.filter(({ ts }) => ts < from);
  return new Map([...new Set(earlier.map(({ base }) => base))].map((code) => [code, avgCost(earlier, code) ?? 0]));
}

async function wholeMoves({ ask, refused }: BinanceSource, at: EpochMilliseconds) {
  const { moves: own, refused: sentBack, from, ok } = await movesDeep(ask, at);
  const between = (await transfers(ask, from, at, refused)).moves;
  return { moves: [...own, ...between], refused: sentBack, from, movesOk: ok };
}

/** When Binance doesn't answer for them just now, the balances still count: `unread` makes the next reading ask again. */
async function recentMoves(
  { ask, refused }: BinanceSource,
  since: EpochMilliseconds,
  at: EpochMilliseconds,
): Promise<Pick<LinkedAccountSnapshot, 'moves' | 'refused'> & { unread?: EpochMilliseconds }> {
  let own: Pick<LinkedAccountSnapshot, 'moves' | 'refused'> = { moves: [] };
  try {
    // A deposit that has waited, or a withdrawal that is refused at last, stands at the moment when it was sent.
    own = await moves(ask, since - MAX_TRANSIT_TIME, at);
    const between = (await transfers(ask, since, at, refused)).moves;
    return { moves: [...own.moves, ...between], refused: own.refused };
  } catch (error) {
    if (!isTransient(error)) throw error;
    return { ...own, unread: since };
  }
}

export async function snapshot(
  source: BinanceSource,
  link: AccountLink,
  at: EpochMilliseconds,
  deep: boolean,
): Promise<LinkedAccountSnapshot> {
  const [held, px] = await Promise.all([holdings(source.ask, source.prices), source.prices]);
  const whole = deep ? await wholeMoves(source, at) : null;
  const changed = movedCoins(held, toNumberMap(link.bal));
  const since = Math.min(getReadingStart(link), parseNonNegativeNumber(link.unread) || Infinity);
  const isDue = changed.length > 0 || link.unread || at - parseNonNegativeNumber(link.lastOk) > AWAY;
  const due = !whole && since > 0 && isDue;
  const recent = due ? await recentMoves(source, since, at) : null;
  // A coin that was bought and withdrawn between two readings is in neither balance.
  const passed = recent?.moves.flatMap(({ code, ts }) => (ts > since && !changed.includes(code) ? code : [])) ?? [];
  const moved = whole
    ? [...[...held, ...whole.moves].map(({ code }) => code), ...changed, ...(await discoverCoins(source.ask))]
    : [...changed, ...passed];

  // A coin that was bought and sold between two readings shows only in what paid for it.
  const traded = [...toNumberMap(link.cur)].flatMap(([sym, last]) => (last >= 0 ? parsePairSymbol(sym) : []));
  const wanted = [...moved.flatMap((code) => pairs(code, px)), ...traded.filter(({ q }) => deep || moved.includes(q))];
  const cursors = toNumberMap(deep ? null : link.cur);
  const unknown = new Set(Array.isArray(link.bad) ? link.bad : []);
  const found = await newTrades(source, wanted, cursors, unknown);

  return {
    at,
    holdings: held,
    // The cursor passes a trade that came during the reading, so it is taken now.
    trades: found.map((trade) => (trade.ts > at ? { ...trade, ts: at } : trade)),
    moves: recent?.moves ?? [],
    refused: recent?.refused ?? [],
    ...(whole && { ...whole, deep, costs: costsBefore(found, whole.from) }),
    commit(into) {
      into.cur = Object.fromEntries(cursors);
      into.bad = [...unknown].slice(-UNKNOWN_KEPT);
      if (recent?.unread) into.unread = recent.unread;
      else {
        into.bal = Object.fromEntries(held.map(({ code, qty }) => [code, qty]));
        delete into.unread;
      }
    },
  };
}
