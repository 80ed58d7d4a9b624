/** What every asset has earned since the last close. Together they are the income of the day. */
import { UNIT_EPSILON, forEachUnitChange } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { findLastIndexUpTo } from '../document/search-by-day';
import { getPassThroughCapital } from '../ledger/day-return';
import { opPrice } from '../ledger/operations';
import { getEntryRates } from '../ledger/operation-rates';
import { calculateTradeTotal } from '../ledger/trade-totals';
import { isHistoryRestart } from '../days/day-views';
import { lastClosed } from '../days/find-views';
import type { LedgerEntry, LiveView } from '../types';
import { sum } from '../../foundation/lists';

interface Change {
  id: string;
  /** Dollars, by the prices of the operation. */
  worth: number;
}

/** What an asset's day counts from, in dollars. */
export interface AssetDayCapital {
  /** Its worth at the last close. */
  before: number;
  /** Spent on it since, less what it brought. */
  money: number;
  /** The most that was in it at once beside that worth. */
  joined: number;
}

/**
 * The dollars that an operation put into each asset, below zero where it took them out: together its flow.
 * What units bring or cost without any money is the asset's own result.
 */
function moneyInto(
  { index }: ComputedDiary,
  view: LiveView,
  { op, flow, moves }: LedgerEntry,
): [id: string, dollars: number][] {
  // A day that isn't closed has no prices of its own yet.
  const now = (id: string): number => (op.d === view.d && !op.prices?.[id] && view.a[id]?.p) || 0;
  const came: Change[] = [];
  const left: Change[] = [];
  forEachUnitChange(moves, (id, units) => {
    const worth = Math.abs(units) * (now(id) || opPrice(index, op, id));
    // A fee may eat more than a sale brings: its money leaves too, and is still that of the asset.
    const leaves = op.type === 'sell' ? id === op.asset : units < 0;
    if (Math.abs(units) > UNIT_EPSILON) (leaves ? left : came).push({ id, worth });
  });
  const shared = (changes: readonly Change[], dollars: number): [string, number][] => {
    const whole = sum(changes, ({ worth }) => worth);
    return changes.map(({ id, worth }) => [id, dollars * (whole > 0 ? worth / whole : 1 / changes.length)]);
  };
  const moved = [...came, ...left];
  // A fee alone moves nothing, and still was paid for something.
  if (moved.length === 0) return op.asset ? [[op.asset, flow]] : [];
  if (came.length === 0 || left.length === 0) return shared(moved, flow);

  const isTrade = op.type === 'buy' || op.type === 'sell';
  const inMoney = came.every(({ id }) => index.isCash(id));
  const paid = isTrade
    ? calculateTradeTotal(op)
    : inMoney
      ? sum(came, ({ worth }) => worth) - flow
      : sum(left, ({ worth }) => worth);
  return [...shared(left, -paid), ...shared(came, paid + flow)];
}

/** The currency that a day is counted in, with its price in dollars now and at the last close. */
export interface DisplayCurrencyRates {
  code: string | null;
  now: number;
  before: number;
}

/** The same in dollars of now: what the operation moved of the money that one counts in was so many units of it. */
function moneyNow(
  book: ComputedDiary,
  view: LiveView,
  entry: LedgerEntry,
  { code, now }: DisplayCurrencyRates,
): [id: string, dollars: number][] {
  const into = moneyInto(book, view, entry);
  const own = code && getEntryRates(book.index, entry)?.[code];
  return own ? into.map(([id, dollars]) => [id, dollars * own * now]) : into;
}

/** By asset; null when no close tells what was held: then the day begins without one. */
export function createDayCapitalLookup(
  book: ComputedDiary,
  view: LiveView,
  cur: DisplayCurrencyRates,
): ((id: string) => AssetDayCapital) | null {
  const closed = lastClosed(book);
  const held = closed?.a;
  if (!held || isHistoryRestart(book, closed)) return null;
  const spent = new Map<string, { money: number; most: number }>();
  for (const { entries } of book.walk.steps.slice(findLastIndexUpTo(book.walk.steps, closed.d) + 1)) {
    for (const [id, dollars] of entries.flatMap((entry) => moneyNow(book, view, entry, cur))) {
      const { money, most } = spent.get(id) ?? { money: 0, most: 0 };
      spent.set(id, { money: money + dollars, most: Math.max(most, money + dollars) });
    }
  }
  return (id) => {
    const before = held[id]?.v ?? 0;
    const { money, most } = spent.get(id) ?? { money: 0, most: 0 };
    // Half of what was bought today may be sold again. Dollars only pass through on their way to something else.
    const passes = book.index.isCash(id) && getPassThroughCapital(before, money, most) === undefined;
    return { before, money, joined: passes ? Math.max(0, money) : most };
  };
}
