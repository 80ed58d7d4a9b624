/** What this device remembers of the trading window. */
import { store } from '../../../foundation/store';
import { recordOrEmpty } from '../../../foundation/type-guards';

/** `x` and `y` are shares of the room that the window has to move in. */
type Memory = Partial<Record<'unit' | 'x' | 'y' | 'min' | 'pin', unknown>>;

const FILE = 'qz-ticket';

export function readWindowState(): Memory {
  const stored = store.loadAux(FILE);
  return recordOrEmpty(stored);
}

export function saveWindowState(change: Memory): void {
  store.saveAux(FILE, { ...readWindowState(), ...change });
}
