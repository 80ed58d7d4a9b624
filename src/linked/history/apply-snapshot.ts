/** Brings a diary up to a snapshot of its account. The operations are all made first, and swapped in at once. */
import { DiaryIndex } from '../../diary/document/diary-index';
import { isAccountCorrection } from '../../diary/ledger/resolve-corrections';
import type { AccountLink, Diary, Operation } from '../../diary/types';
import { rejectOutliers } from '../../market/average/average';
import { getDustThreshold } from '../link/coins';
import { isWallet } from '../link/exchanges';
import { parseNonNegativeNumber } from '../link/parse-fields';
import { histVersion, isInferred, SIGNED_HISTORY_VERSION } from '../link/link';
import type { LinkedAccountSnapshot } from '../link/types';
import { Account } from './account';
import { createEventOps } from './events';
import { type Discrepancies, findDiscrepancies } from './discrepancies';
import { keepInflowEdits } from './inflow-edits';
import { getReconciledSince, canTrustEarlierReadings } from './earlier-readings';
import { findBackdatedEvents } from './backdated-events';
import { recordDailyHoldings } from './daily-holdings';
import { mergeNewOps, removeRefusedWithdrawals } from './in-transit';
import { recategorize } from './recategorize';
import { reconcile } from './reconcile';
import { withoutReconciledTrades } from './delayed-trades';
import { historyOps } from './whole-history';

export interface ApplyResult {
  added: number;
  /** Corrections of the day that took a newer quantity. */
  updated: number;
  /** The whole history was read, and whether it replaced what the portfolio had of the account. */
  history: boolean;
  rebuilt: boolean;
}

interface Change {
  stay: Operation[];
  come: Operation[];
  link?: Partial<AccountLink>;
}

const EVENTS: ReadonlySet<unknown> = new Set(['trade', 'move', 'fee']);

/** What earlier readings had of the account, and what their corrections had found. */
interface Known {
  ops: Operation[];
  found: Discrepancies;
}

/**
 * An exchange has holes within its span too: OKX forgets bills after a month, Binance transfers between wallets after half
 * a year, and the trades of a pair that it has closed. What was taken once stays, at the price of that moment, unless an
 * earlier version took it under another id. A wallet's history always stands at the closes of its days.
 */
function takenBefore({ link }: Account, { ops, found }: Known): Operation[] {
  const isKept =
    !isWallet(link) && (link.ex !== 'binance' || parseNonNegativeNumber(link.hist) >= SIGNED_HISTORY_VERSION);
  return ops.filter(({ id, api }) => found.has(id) || (isKept && EVENTS.has(api)));
}

/** What is made up anew keeps its price: another one would change what has been earned since. */
function asBefore({ link }: Account, ops: readonly Operation[]): (op: Operation) => Operation {
  const before = new Map(isWallet(link) ? [] : ops.map((op) => [op.id, op]));
  return (op) => {
    const { price, cost, note } = before.get(op.id) ?? {};
    return isInferred(op) && price ? { ...op, price, ...(cost && { cost, note }) } : op;
  };
}

/** Only the span that the source still gives is replaced: it no longer has what is older. */
function wholeHistory(account: Account, known: Known): Change {
  const { link, snapshot } = account;
  const { at, from = at } = snapshot;
  const sign = (op: Operation): Operation => (isInferred(op) || isAccountCorrection(op) ? { ...op, run: at } : op);
  const stay = known.ops.filter(({ api, t }) => !api || t < from).map(sign);
  const kept = stay.filter(({ api }) => api);
  const history = historyOps(account, kept, takenBefore(account, known), known.found);
  return {
    stay,
    come: history.ops.map(asBefore(account, known.ops)).map(sign),
    link: {
      since: at,
      from: (kept.length > 0 && link.from) || history.from,
      hist: histVersion(link),
      gaps: history.gaps,
      created: link.created || at,
    },
  };
}

/**
 * What came or went at a price that nobody could tell then takes it as soon as the market does. One far from the closes
 * around it is another coin's of the same name.
 */
function priced(account: Account, ops: Operation[]): Operation[] {
  const open = new Set(ops.filter(({ api, price }) => api === 'move' && !price));
  if (open.size === 0) return ops;
  const moments = new Set([...open].map(({ t }) => t));
  const told = new Map(createEventOps(account, (ts) => moments.has(ts), []).map((op) => [op.id, op.price]));
  const index = new DiaryIndex(account.doc);
  return ops.map((op) => {
    const price = open.has(op) && told.get(op.id);
    const around = price && index.getDefaultPrice(op.asset ?? '', op.d);
    return price && (!around || rejectOutliers([price, around], Number).length > 0) ? { ...op, price } : op;
  });
}

function newEvents(account: Account): Change {
  const { doc, link, snapshot } = account;
  const stay = priced(account, [...doc.ops]);
  const since = parseNonNegativeNumber(link.since);
  if (!since) return { stay, come: [] };
  const told = snapshot.deep
    ? createEventOps(account, (ts) => getReconciledSince(account) < ts && ts <= since, stay)
    : [];
  // A correction sets a quantity: what it had found of their money is that much less with them.
  const trades = told.filter(({ api }) => api === 'trade');
  const come = [...trades, ...createEventOps(account, (ts) => since < ts && ts <= snapshot.at, stay)];
  return { stay, come: [...findBackdatedEvents(account, stay, come), ...come] };
}

/** The corrections stand last, also among the events of their very moment. */
function corrected(account: Account, ops: Operation[]): Operation[] {
  const corrections = reconcile(account, ops);
  if (corrections.length === 0) return ops;
  const replaced = new Set(corrections.map(({ id }) => id));
  // What one reading missed and the next one found again was never gone.
  const found = corrections.filter(({ qty = 1, value = 0 }) => Math.abs(qty) > getDustThreshold(value));
  return [...ops.filter(({ id }) => !replaced.has(id)), ...found];
}

function upToNow(account: Account): Operation[] {
  const { stay, come } = newEvents(account);
  return corrected(account, mergeNewOps(account, stay, come));
}

/** The caller rebuilds and saves. */
export function applySnapshot(
  doc: Diary,
  link: AccountLink,
  snapshot: LinkedAccountSnapshot,
  livePrice: (id: string) => number | undefined = () => undefined,
): ApplyResult {
  const account = new Account(doc, link, { ...snapshot }, livePrice);
  const history = snapshot.deep === true;
  if (canTrustEarlierReadings(account)) account.snapshot.trades = withoutReconciledTrades(account);
  const before = doc.ops;
  const rebuilt = history && before.some(({ api }) => api);
  let ops = canTrustEarlierReadings(account) ? upToNow(account) : removeRefusedWithdrawals(account, before);
  if (history) {
    // By the quantities: what two devices had both found, each for itself, says each correction of its own.
    const found: Discrepancies = canTrustEarlierReadings(account)
      ? findDiscrepancies(account.doc, ops).found
      : new Map();
    const { stay, come, link: read } = wholeHistory(account, { ops, found });
    ops = corrected(account, [...stay, ...come]);
    Object.assign(link, read);
  }

  doc.ops = ops;
  keepInflowEdits(doc, before, snapshot.at);
  recategorize(doc);
  Object.assign(link, { last: snapshot.at });
  recordDailyHoldings(link, snapshot);
  const had = new Map(before.map((op) => [op.id, op]));
  const added = ops.filter(({ id }) => !had.has(id)).length;
  const updated = ops.filter((op) => isAccountCorrection(op) && had.has(op.id) && had.get(op.id) !== op).length;
  return { added, updated, history, rebuilt };
}
