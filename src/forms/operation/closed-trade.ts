import { engine } from '../../diary/engine';
import { isIncomingType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';

/** A day and a time of day, as text: nothing stands before every time. */
function when(op: Operation): string {
  return op.d + (engine.opTime(op) ?? '');
}

function broughtIn(op: Operation, id: string): boolean {
  if (op.type === 'transfer') return op.toAsset === id;
  return op.asset === id && isIncomingType(op.type);
}

/** A sale of what was bought before it: there is a result to show. */
export function closedTrade(op: Operation): boolean {
  const { type, asset } = op;
  if (type !== 'sell' || !asset) return false;
  if (engine.tradeResult(op.id)?.pnl != null) return true;
  const earlier = engine
    .get()
    ?.ops.some((other) => other.id !== op.id && broughtIn(other, asset) && when(other) <= when(op));
  return earlier || engine.avgPrice(asset) !== null;
}
