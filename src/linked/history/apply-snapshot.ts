/**
 * Updates a portfolio with a snapshot of its account. All new operations are created first, and then the diary's list
 * of operations is replaced at once.
 */
import { DiaryIndex } from '../../diary/document/diary-index';
import { isAccountCorrection } from '../../diary/ledger/convert-account-corrections';
import type { AccountConnection, Diary, Operation } from '../../diary/types';
import { rejectOutliers } from '../../market/average/average';
import { getQuantityRoundingTolerance } from '../connection/coins';
import { isWallet } from '../connection/exchanges';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import { getHistoryReaderVersion, isInferredOperation, SIGNED_HISTORY_VERSION } from '../connection/account-connection';
import type { LinkedAccountSnapshot } from '../connection/types';
import { LinkedAccount } from './linked-account';
import { createOperationsFromAccountEvents } from './event-ops';
import { type DiscrepancyByCorrection, calculateUnitChangesOfCorrections } from './discrepancies';
import { keepInflowEditsOfRemovedOperations } from './inflow-edits';
import { getTrustedReadingsStart, canTrustEarlierAccountReadings } from './earlier-readings';
import { reconcileBackdatedEvents } from './backdated-events';
import { recordDailyHoldings } from './daily-holdings';
import { addOperationsAndFixTransitCorrections, filterOutRefusedWithdrawals } from './in-transit';
import { applyCoinCategoriesToOperations } from './operation-categories';
import { createOrUpdateBalanceCorrections } from './create-corrections';
import { excludeTradesCoveredByCorrections } from './delayed-trades';
import { markStakeCorrectionsAsFlows } from './returned-stakes';
import { buildAccountHistory } from './whole-history';

export interface ApplyResult {
  added: number;
  /** The number of existing corrections that were updated. */
  updated: number;
  /** Whether the whole history was read. */
  history: boolean;
  /** Whether the new history replaced existing operations of the account. */
  rebuilt: boolean;
}

interface HistoryUpdate {
  keptOps: Operation[];
  newOps: Operation[];
  connection?: Partial<AccountConnection>;
}

const EVENT_KINDS: ReadonlySet<unknown> = new Set(['trade', 'move', 'fee']);

/**
 * The portfolio's operations before its history is rebuilt, and for each balance correction among them the number of
 * units by which the account differed from the diary. `discrepancies` is empty if the earlier readings can't be
 * trusted.
 */
interface EarlierReadings {
  ops: Operation[];
  discrepancies: DiscrepancyByCorrection;
}

/**
 * Returns the account's stored operations that are merged into its new history. These are balance corrections with a
 * known difference, and all trades, transfers and fees, because the exchange may no longer return the old ones.
 * Events of a wallet aren't included, because its history is always rebuilt with closing prices. Events that an older
 * version of the app stored with other ids aren't included either.
 */
function selectStoredEvents({ connection }: LinkedAccount, { ops, discrepancies }: EarlierReadings): Operation[] {
  const isKept =
    !isWallet(connection) &&
    (connection.ex !== 'binance' || parseNonNegativeNumberOrZero(connection.hist) >= SIGNED_HISTORY_VERSION);
  return ops.filter(({ id, api }) => discrepancies.has(id) || (isKept && EVENT_KINDS.has(api)));
}

/**
 * Returns a function that gives an inferred operation the price that it had before the history was rebuilt. Otherwise
 * the new price would change past income. Inferred operations are opening balances, and deposits and withdrawals that
 * the account's history lacks. Operations of a wallet keep their new prices.
 */
function createPriceRestorer({ connection }: LinkedAccount, ops: readonly Operation[]): (op: Operation) => Operation {
  const before = new Map(isWallet(connection) ? [] : ops.map((op) => [op.id, op]));
  return (op) => {
    const { price, cost, note } = before.get(op.id) ?? {};
    return isInferredOperation(op) && price ? { ...op, price, ...(cost && { cost, note }) } : op;
  };
}

/**
 * Rebuilds the account's history from the snapshot. Keeps the user's own operations, and all operations from before the
 * snapshot's time span.
 */
function rebuildHistory(account: LinkedAccount, earlier: EarlierReadings): HistoryUpdate {
  const { connection, snapshot } = account;
  const { at, from = at } = snapshot;
  const markWithReading = (op: Operation): Operation =>
    isInferredOperation(op) || isAccountCorrection(op) ? { ...op, run: at } : op;
  const keptOps = earlier.ops.filter(({ api, t }) => !api || t < from).map(markWithReading);
  const kept = keptOps.filter(({ api }) => api);
  const history = buildAccountHistory(account, kept, selectStoredEvents(account, earlier), earlier.discrepancies);
  return {
    keptOps,
    newOps: history.ops.map(createPriceRestorer(account, earlier.ops)).map(markWithReading),
    connection: {
      since: at,
      from: (kept.length > 0 && connection.from) || history.from,
      hist: getHistoryReaderVersion(connection),
      gaps: history.gaps,
      created: connection.created || at,
    },
  };
}

/**
 * Adds prices to deposits and withdrawals that were stored without one. A price far from the diary's own price for that
 * day is ignored, because it probably belongs to another coin with the same name.
 */
function fillMissingPrices(account: LinkedAccount, ops: Operation[]): Operation[] {
  const open = new Set(ops.filter(({ api, price }) => api === 'move' && !price));
  if (open.size === 0) return ops;
  const moments = new Set([...open].map(({ t }) => t));
  const told = new Map(
    createOperationsFromAccountEvents(account, (ts) => moments.has(ts), []).map((op) => [op.id, op.price]),
  );
  const index = new DiaryIndex(account.doc);
  return ops.map((op) => {
    const price = open.has(op) && told.get(op.id);
    const around = price && index.getDefaultPrice(op.asset ?? '', op.d);
    return price && (!around || rejectOutliers([price, around], Number).length > 0) ? { ...op, price } : op;
  });
}

function selectNewEvents(account: LinkedAccount): HistoryUpdate {
  const { doc, connection, snapshot } = account;
  const keptOps = fillMissingPrices(account, [...doc.ops]);
  const since = parseNonNegativeNumberOrZero(connection.since);
  if (!since) return { keptOps, newOps: [] };
  const told = snapshot.deep
    ? createOperationsFromAccountEvents(account, (ts) => getTrustedReadingsStart(account) < ts && ts <= since, keptOps)
    : [];
  // Trades from before `since` can be added without a check: a later correction sets a quantity, so these trades only
  // reduce the difference that the correction has recorded.
  const trades = told.filter(({ api }) => api === 'trade');
  const newOps = [
    ...trades,
    ...createOperationsFromAccountEvents(account, (ts) => since < ts && ts <= snapshot.at, keptOps),
  ];
  return { keptOps, newOps: [...reconcileBackdatedEvents(account, keptOps, newOps), ...newOps] };
}

/**
 * Adds the balance corrections and removes those that they replace. Corrections stand at the end of the list, because
 * they must be applied after all other operations of the same time.
 */
function applyCorrections(account: LinkedAccount, ops: Operation[]): Operation[] {
  const corrections = createOrUpdateBalanceCorrections(account, ops);
  if (corrections.length === 0) return ops;
  const replaced = new Set(corrections.map(({ id }) => id));
  // A difference that the next reading has resolved needs no correction.
  const found = corrections.filter(({ qty = 1, value = 0 }) => Math.abs(qty) > getQuantityRoundingTolerance(value));
  return [...ops.filter(({ id }) => !replaced.has(id)), ...found];
}

function addNewEvents(account: LinkedAccount): Operation[] {
  const { keptOps, newOps } = selectNewEvents(account);
  const ops = addOperationsAndFixTransitCorrections(account, keptOps, newOps);
  return applyCorrections(account, markStakeCorrectionsAsFlows(account, ops, newOps));
}

/**
 * Adds the snapshot's events to the diary, or replaces the account's history if the snapshot contains the whole one.
 * The caller must recalculate and save the diary.
 */
export function applyAccountSnapshot(
  doc: Diary,
  connection: AccountConnection,
  snapshot: LinkedAccountSnapshot,
  getLivePrice: (id: string) => number | undefined = () => undefined,
): ApplyResult {
  const account = new LinkedAccount(doc, connection, { ...snapshot }, getLivePrice);
  const history = snapshot.deep === true;
  if (canTrustEarlierAccountReadings(account)) account.snapshot.trades = excludeTradesCoveredByCorrections(account);
  const before = doc.ops;
  const rebuilt = history && before.some(({ api }) => api);
  let ops = canTrustEarlierAccountReadings(account)
    ? addNewEvents(account)
    : filterOutRefusedWithdrawals(account, before);
  if (history) {
    // The difference of each correction is computed again from the quantities, because two devices may have corrected
    // the same difference.
    const discrepancies: DiscrepancyByCorrection = canTrustEarlierAccountReadings(account)
      ? calculateUnitChangesOfCorrections(account.doc, ops).found
      : new Map();
    const { keptOps, newOps, connection: read } = rebuildHistory(account, { ops, discrepancies });
    ops = applyCorrections(account, [...keptOps, ...newOps]);
    Object.assign(connection, read);
  }

  doc.ops = ops;
  keepInflowEditsOfRemovedOperations(doc, before, snapshot.at);
  applyCoinCategoriesToOperations(doc);
  Object.assign(connection, { last: snapshot.at });
  recordDailyHoldings(connection, snapshot);
  const had = new Map(before.map((op) => [op.id, op]));
  const added = ops.filter(({ id }) => !had.has(id)).length;
  const updated = ops.filter((op) => isAccountCorrection(op) && had.has(op.id) && had.get(op.id) !== op).length;
  return { added, updated, history, rebuilt };
}
