/*
 * Recomputes the live figures from the current prices into the shared state, then hands them to
 * the status, the 'live' listeners and the page on screen.
 */
import { engine } from '../diary/engine';
import { QZ } from '../foundation/qz';
import { util } from '../foundation/util';
import { state } from './state';
import { updateStatus } from './status';
import { views } from './views';

export function refreshLive({ noView = false } = {}): void {
  const doc = engine.get();
  // A diary that holds only notes counts as empty too.
  const empty = !doc || (doc.days.length === 0 && doc.ops.every((op) => op.type === 'note'));
  state.live = empty ? null : engine.liveView(state.prices, util.today());
  updateStatus();
  QZ.emit('live', state.live);
  if (state.live && !noView && state.view !== null) views[state.view]?.update(state.live);
}
