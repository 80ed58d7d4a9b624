/**
 * Binance tells trades only pair by pair, so some are told long after a reading has found what they left. A coin that was
 * bought and sold so is in the diary at last. But where Convert, which no list tells of, was the other half, the readings
 * since were right without the trade, and its money would count twice.
 */
import { copyLedgerState } from '../../diary/document/computed-diary';
import { DiaryIndex } from '../../diary/document/diary-index';
import { applyOp } from '../../diary/ledger/apply-operation';
import { getDustThreshold } from '../link/coins';
import { parseNonNegativeNumber } from '../link/parse-fields';
import type { Trade } from '../link/types';
import { type Account, opId } from './account';
import { createEventOps } from './events';
import { getReconciledSince } from './earlier-readings';
import { calculateStateAfter } from './whole-history';

/** What else may have changed a coin since the last reading, as a part of what the late trades did. */
const ELSE = 0.1;

/** The account's trades without those that earlier readings have found already. */
export function withoutReconciledTrades(account: Account): Trade[] {
  const { doc, link, snapshot } = account;
  const { trades, at } = snapshot;
  const last = parseNonNegativeNumber(link.last);
  const events = createEventOps(account, (ts) => getReconciledSince(account) < ts && ts <= at, doc.ops);
  const late = new Set(events.filter(({ api, t }) => api === 'trade' && t <= last));
  if (late.size === 0) return trades;

  const state = calculateStateAfter(account, [...doc.ops, ...events.filter((op) => !late.has(op))]);
  const [index, taken] = [new DiaryIndex(doc), copyLedgerState(state)];
  for (const op of late) applyOp(index, op, taken);
  const changed = account.coins().flatMap(([code, { id }]) => {
    const [before, after] = [state.q[id] ?? 0, taken.q[id] ?? 0];
    const isChanged = !index.isStable(id) && Math.abs(after - before) > getDustThreshold(after);
    return isChanged ? { units: after - before, left: account.held(code) - after } : [];
  });
  // A device's clock may be ahead: then the last reading took place before them, and they are news.
  if (changed.every(({ units, left }) => Math.abs(left) < ELSE * Math.abs(units))) return trades;
  const ids = new Set([...late].map(({ id }) => id));
  return trades.filter(({ id }) => !ids.has(opId(link, 'trade', id)));
}
