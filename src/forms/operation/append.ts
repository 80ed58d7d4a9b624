import type { Diary, NewOperation } from '../../diary/types';
import { uid } from '../../foundation/helpers';

/** One of several operations written at once: the caller rebuilds the figures after the last. */
export function pushOp(doc: Diary, op: NewOperation): void {
  doc.ops.push({ ...op, id: uid(), t: op.t ?? Date.now() });
}
