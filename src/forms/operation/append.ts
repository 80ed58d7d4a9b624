import { engine } from '../../diary/engine';
import type { NewOp } from '../../diary/types';
import { util } from '../../foundation/util';

/** One of several operations written at once: the caller rebuilds the figures after the last. */
export function pushOp(op: NewOp): void {
  engine.get()?.ops.push({ ...op, id: util.uid(), t: Date.now() });
}
