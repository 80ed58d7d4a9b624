/** Whether the portfolio's value can be taken at its word, and when it is the value of something else than before. */
import { hasUnclosedDays } from '../../app/days/pending-today-change';
import { getShareCandlesKey } from '../../app/days/fetch-midnight-prices';
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import type { LiveView, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { dayNow } from '../../foundation/time/days';
import { MINUTE } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { hashText } from '../rules/hash';
import { getOpenPortfolioId } from '../rules/subjects';
import { getFreshPrice, isHoldingSplitSuspected } from './fresh-prices';

/** What hasn't come by then may never come. */
const PATIENCE = 2 * MINUTE;
/** Nor may a day's closing. */
const CLOSING_PATIENCE = 10 * MINUTE;

let lackingSince = new Map<string, EpochMilliseconds>();
let unclosed = { of: '', since: 0 };
let ledger = { rev: -1, signature: '' };

/** What the value waits for: the held market assets that lack a price of now, and right after a start the word on a share's splits. */
function lacking(live: LiveView): string[] {
  const missing = Object.keys(live.a).flatMap((id) => {
    const asset = engine.asset(id);
    if (asset?.kind !== 'market') return [];
    const isAsked = !engine.isTv(asset) || candles.knowsSplits(getShareCandlesKey(asset));
    return [...(getFreshPrice(asset) ? [] : [id]), ...(isAsked ? [] : [`splits of ${id}`])];
  });
  lackingSince = new Map(missing.map((one) => [one, lackingSince.get(one) ?? Date.now()]));
  return missing;
}

/** No held asset is still waiting for its price, or for whether it was split. */
export function isPortfolioPriced(live: LiveView): boolean {
  const isPriced = lacking(live).every((one) => isOlderThan(lackingSince.get(one), PATIENCE));
  return isPriced && !Object.entries(live.a).some(([id, held]) => isHoldingSplitSuspected(engine.asset(id), held));
}

/**
 * While "—" stands for the change of the day, nobody knows it. When days can't be closed that ends sooner than an alert may trust
 * the change since the last one.
 */
export function isAwaitingDayClose({ d }: LiveView): boolean {
  const isOpen = hasUnclosedDays(d);
  const of = isOpen ? `${getOpenPortfolioId()}:${d}` : '';
  if (unclosed.of !== of) unclosed = { of, since: Date.now() };
  // Made a moment before midnight, a view tells of yesterday, and would be told as today's.
  return state.catchingUp || d !== dayNow() || (isOpen && !isOlderThan(unclosed.since, CLOSING_PATIENCE));
}

function ledgerSignature(): string {
  if (ledger.rev === engine.rev()) return ledger.signature;
  const { ops = [], stakes = [], baseline, assets = [] } = engine.get() ?? {};
  const held = engine.qtyNow();
  const sources = assets.filter(({ id }) => held[id]).map(({ source, sym, tv, cur }) => [source, sym, tv, cur]);
  // Not all of a stake: it notes when its rate was asked for last.
  const staked = stakes.map(({ id, asset, qty, apr, start, term, ended }) => [id, asset, qty, apr, start, term, ended]);
  const signature = `${ops.length}:${hashText(JSON.stringify([ops, staked, baseline, sources]))}`;
  ledger = { rev: engine.rev(), signature };
  return signature;
}

/** When the shares that are held were split last, as far as anybody has told yet. */
function lastSplits(live: LiveView): (number | undefined)[] {
  const held = Object.keys(live.a).flatMap((id) => engine.asset(id) ?? []);
  return held.filter(engine.isTv).map((share) => candles.splits(getShareCandlesKey(share)).at(-1)?.[0]);
}

/** Differs when the value has moved without the market: a deposit, a correction, an asset's first live price, a split that is known now. */
export function getHoldingsSignature(live: LiveView): string {
  return [getOpenPortfolioId(), ledgerSignature(), lacking(live), lastSplits(live)].join(':');
}
