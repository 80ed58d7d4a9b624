import type { Diary, NewOperation } from '../../diary/types';
import { uid } from '../../foundation/helpers';

/**
 * Adds an operation without recomputing the diary. The caller must recompute the diary after the last added operation.
 */
export function appendOperation(doc: Diary, operation: NewOperation): void {
  doc.ops.push({ ...operation, id: uid(), t: operation.t ?? Date.now() });
}
