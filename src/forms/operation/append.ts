import type { Diary, NewOp } from '../../diary/types';
import { util } from '../../foundation/util';

/** One of several operations written at once: the caller rebuilds the figures after the last. */
export function pushOp(doc: Diary, op: NewOp): void {
  doc.ops.push({ ...op, id: util.uid(), t: op.t ?? Date.now() });
}
