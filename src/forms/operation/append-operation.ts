import type { Diary, NewOperation } from '../../diary/types';
import { createUniqueId } from '../../foundation/helpers';

/**
 * Adds an operation without recomputing the diary. The caller must recompute the diary after the last added operation.
 */
export function appendOperation(doc: Diary, operation: NewOperation): void {
  doc.ops.push({ ...operation, id: createUniqueId(), t: operation.t ?? Date.now() });
}
