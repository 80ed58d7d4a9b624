/**
 * Handles trades that an exchange returns only after an earlier reading has already corrected the balances. Such trades
 * are added only if the account's current balances match them. Otherwise the corrections already include their money,
 * which would count twice.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyOperation } from '../../diary/ledger/apply-operation';
import { getQuantityRoundingTolerance } from '../connection/coins';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import type { Trade } from '../connection/types';
import { type LinkedAccount, createOperationId } from './linked-account';
import { createOperationsFromAccountEvents } from './event-ops';
import { getTrustedReadingsStart } from './earlier-readings';
import { calculateLedgerStateFromOperations } from './whole-history';

/**
 * Trades that an exchange returns late are added only if the calculated balance of each traded coin then matches the
 * account. The two balances may differ by less than this fraction of the traded units, because other events may also
 * have changed the balance. Dollars and stablecoins aren't checked.
 */
const MAX_OTHER_CHANGE = 0.1;

/** Returns the snapshot's trades without those that earlier readings have already recorded as balance corrections. */
export function excludeTradesCoveredByCorrections(account: LinkedAccount): Trade[] {
  const { doc, connection, snapshot } = account;
  const { trades, at } = snapshot;
  const last = parseNonNegativeNumberOrZero(connection.last);
  const events = createOperationsFromAccountEvents(
    account,
    (ts) => getTrustedReadingsStart(account) < ts && ts <= at,
    doc.ops,
  );
  const delayed = new Set(events.filter(({ api, t }) => api === 'trade' && t <= last));
  if (delayed.size === 0) return trades;

  const state = calculateLedgerStateFromOperations(account, [...doc.ops, ...events.filter((op) => !delayed.has(op))]);
  const [index, taken] = [new DiaryIndex(doc), copyLedgerState(state)];
  for (const op of delayed) applyOperation(index, op, taken);
  const changed = account.listCoins().flatMap(([code, { id }]) => {
    const [before, after] = [state.q[id] ?? 0, taken.q[id] ?? 0];
    const isChanged = !index.isStable(id) && Math.abs(after - before) > getQuantityRoundingTolerance(after);
    return isChanged ? { units: after - before, left: account.getHeldUnits(code) - after } : [];
  });
  // If the balances match the account after these trades, no correction has recorded the trades yet, so they are new.
  // That happens when a device's clock was ahead at the last reading.
  if (changed.every(({ units, left }) => Math.abs(left) < MAX_OTHER_CHANGE * Math.abs(units))) return trades;
  const ids = new Set([...delayed].map(({ id }) => id));
  return trades.filter(({ id }) => !ids.has(createOperationId(connection, 'trade', id)));
}
