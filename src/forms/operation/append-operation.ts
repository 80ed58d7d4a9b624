import type { Diary, NewOperation } from '../../diary/types';
import { uid } from '../../foundation/helpers';

/** Adds an operation without computing the diary again. The caller does that after the last of several operations. */
export function appendOperation(doc: Diary, operation: NewOperation): void {
  doc.ops.push({ ...operation, id: uid(), t: operation.t ?? Date.now() });
}
