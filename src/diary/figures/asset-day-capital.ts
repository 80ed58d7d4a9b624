/**
 * Determines how much money went into and out of each asset since the last close. The rest of the asset's change in
 * value is what the asset has earned. The earnings of all assets add up to the day's income.
 */
import { UNIT_EPSILON, forEachNetUnitChange } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { findLastIndexUpTo } from '../document/search-by-day';
import { getPeakCapitalIfMostWithdrawn } from '../ledger/day-return';
import { getOperationPrice, isConversionIntoMoney } from '../ledger/operations';
import { getImpliedExchangeRates } from '../ledger/operation-rates';
import { calculateTradeTotal } from '../ledger/trade-totals';
import { isImportedDayWithUnknownHoldings } from '../days/day-views';
import { getLastDayView } from '../days/find-views';
import type { LedgerEntry, LiveView } from '../types';
import { sum } from '../../foundation/lists';

interface ValuedChange {
  id: string;
  /** The value of the moved units in dollars. */
  worth: number;
}

/** An asset's value at the last close and the money that was invested in it since then, in dollars. */
export interface AssetDayCapital {
  /** The asset's value at the last close, in dollars. */
  before: number;
  /** Money spent on the asset since the last close, less money received from it, in dollars. */
  netInvested: number;
  /**
   * The highest value that `netInvested` has had since the last close, at least 0. Cash that was only received and then
   * spent on other assets isn't counted, so for cash this is usually the current `netInvested`.
   */
  peakInvested: number;
}

/**
 * The dollars that an operation put into each asset, negative where it took them out. Their sum is the operation's
 * flow. Units that were received or lost without a payment, such as staking rewards, count as 0 dollars, so that they
 * appear as a gain or loss of the asset. If `view` is null, live prices aren't used.
 */
function splitFlowByAsset(
  { index }: ComputedDiary,
  view: LiveView | null,
  { op, flow, moves }: LedgerEntry,
): [id: string, dollars: number][] {
  // Today has no stored prices yet, so its operations use live prices unless they contain their own.
  const now = (id: string): number => (op.d === view?.d && !op.prices?.[id] && view.a[id]?.p) || 0;
  const incoming: ValuedChange[] = [];
  const outgoing: ValuedChange[] = [];
  forEachNetUnitChange(moves, (id, units) => {
    const value = Math.abs(units) * (now(id) || getOperationPrice(index, op, id));
    // In a sale the sold asset always counts as outgoing. A fee may exceed the proceeds, so that the money received is
    // negative.
    const leaves = op.type === 'sell' ? id === op.asset : units < 0;
    if (Math.abs(units) > UNIT_EPSILON) (leaves ? outgoing : incoming).push({ id, worth: value });
  });
  const shared = (changes: readonly ValuedChange[], dollars: number): [string, number][] => {
    const whole = sum(changes, ({ worth: value }) => value);
    return changes.map(({ id, worth: value }) => [id, dollars * (whole > 0 ? value / whole : 1 / changes.length)]);
  };
  const moved = [...incoming, ...outgoing];
  // An operation may consist of a fee alone. It moves no units, but its cost belongs to an asset.
  if (moved.length === 0) return op.asset ? [[op.asset, flow]] : [];
  if (incoming.length === 0 || outgoing.length === 0) return shared(moved, flow);

  const isTrade = op.type === 'buy' || op.type === 'sell';
  const inMoney = incoming.every(({ id }) => outgoing.every((given) => isConversionIntoMoney(index, given.id, id)));
  const paid = isTrade
    ? calculateTradeTotal(op)
    : inMoney
      ? sum(incoming, ({ worth: value }) => value) - flow
      : sum(outgoing, ({ worth: value }) => value);
  return [...shared(outgoing, -paid), ...shared(incoming, paid + flow)];
}

/**
 * The displayed currency, and the price of one unit of it in dollars: `now` is the current price, and `before` the
 * price at the last close. If the earlier price isn't known, `before` equals `now`. Until the first day is closed,
 * `before` is the price at midnight for bitcoin. For the dollar, or if the current price isn't known, `currency` is
 * null and both prices are 1.
 */
export interface DisplayCurrencyRates {
  currency: string | null;
  now: number;
  before: number;
}

/**
 * Returns how many dollars an operation put into each asset; negative amounts were taken out. If the operation has its
 * own exchange rate for the displayed currency, its amounts in that currency are converted to dollars at the current
 * rate.
 */
function splitFlowAtCurrentRate(
  computed: ComputedDiary,
  view: LiveView,
  entry: LedgerEntry,
  { currency, now }: DisplayCurrencyRates,
): [id: string, dollars: number][] {
  const own = currency && getImpliedExchangeRates(computed.index, entry)?.[currency];
  if (!own) return splitFlowByAsset(computed, view, entry);
  // The operation's exchange rate follows from the same prices. So 100 euros remain exactly 100 euros.
  return splitFlowByAsset(computed, null, entry).map(([id, dollars]) => [id, dollars * own * now]);
}

/**
 * Returns a function that gives the capital invested in an asset since the last close. Returns null if no day is closed
 * yet, or if the holdings at the last close aren't known.
 */
export function createDollarsInvestedSinceCloseLookup(
  computed: ComputedDiary,
  view: LiveView,
  displayRates: DisplayCurrencyRates,
): ((id: string) => AssetDayCapital) | null {
  const closed = getLastDayView(computed);
  const held = closed?.a;
  if (!held || isImportedDayWithUnknownHoldings(computed, closed)) return null;
  const investedByAsset = new Map<string, { money: number; most: number }>();
  for (const { entries } of computed.ledger.steps.slice(findLastIndexUpTo(computed.ledger.steps, closed.d) + 1)) {
    for (const [id, dollars] of entries.flatMap((entry) =>
      splitFlowAtCurrentRate(computed, view, entry, displayRates),
    )) {
      const { money: netInvested, most: peakInvested } = investedByAsset.get(id) ?? { money: 0, most: 0 };
      investedByAsset.set(id, { money: netInvested + dollars, most: Math.max(peakInvested, netInvested + dollars) });
    }
  }
  return (id) => {
    const before = held[id]?.v ?? 0;
    const { money: netInvested, most: peakInvested } = investedByAsset.get(id) ?? { money: 0, most: 0 };
    // Part of a purchase may be sold again on the same day, so the highest amount invested counts. Of cash that only
    // passes through to other assets, just the remainder counts.
    const passes =
      computed.index.isCash(id) && getPeakCapitalIfMostWithdrawn(before, netInvested, peakInvested) === undefined;
    return { before, netInvested, peakInvested: passes ? Math.max(0, netInvested) : peakInvested };
  };
}
