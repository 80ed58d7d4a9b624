import { engine } from '../diary/engine';
import { store } from '../foundation/store';

/** The diary has changed: it is written a moment later. */
export function save(): void {
  engine.touch();
  store.save();
}
