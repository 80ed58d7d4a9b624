import { engine } from '../../diary/engine';
import { isIncomingOperationType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';

/** The day and time as text. An operation without a time is sorted before all others of its day. */
function getSortableTime(operation: Operation): string {
  return operation.d + (engine.opTime(operation) ?? '');
}

function hasAddedUnits(operation: Operation, assetId: string): boolean {
  if (operation.type === 'transfer') return operation.toAsset === assetId;
  return operation.asset === assetId && isIncomingOperationType(operation.type);
}

/**
 * Whether the operation is a sale of an asset that was bought or received before, so that a profit or loss can be
 * shown.
 */
export function isSaleWithResult(operation: Operation): boolean {
  const { type, asset } = operation;
  if (type !== 'sell' || !asset) return false;
  if (engine.tradeResult(operation.id)?.pnl != null) return true;
  const earlier = engine
    .get()
    ?.ops.some(
      (other) =>
        other.id !== operation.id &&
        hasAddedUnits(other, asset) &&
        getSortableTime(other) <= getSortableTime(operation),
    );
  return earlier || engine.avgPrice(asset) !== null;
}
