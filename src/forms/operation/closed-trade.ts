import { engine } from '../../diary/engine';
import { isIncomingType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';

/** The day and time as text. An operation without a time is sorted before all others of its day. */
function when(op: Operation): string {
  return op.d + (engine.opTime(op) ?? '');
}

function broughtIn(op: Operation, id: string): boolean {
  if (op.type === 'transfer') return op.toAsset === id;
  return op.asset === id && isIncomingType(op.type);
}

/** Whether the operation is a sale with a known result, or of an asset that was bought before. */
export function closedTrade(op: Operation): boolean {
  const { type, asset } = op;
  if (type !== 'sell' || !asset) return false;
  if (engine.tradeResult(op.id)?.pnl != null) return true;
  const earlier = engine
    .get()
    ?.ops.some((other) => other.id !== op.id && broughtIn(other, asset) && when(other) <= when(op));
  return earlier || engine.avgPrice(asset) !== null;
}
