/** The state of the trading window that this device stores. */
import { store } from '../../../foundation/store';
import { recordOrEmpty } from '../../../foundation/type-guards';

/** `x` and `y` are fractions of the space in which the window can move. */
type Memory = Partial<Record<'unit' | 'x' | 'y' | 'min' | 'pin', unknown>>;

const FILE = 'qz-ticket';

export function readWindowState(): Memory {
  const stored = store.loadAux(FILE);
  return recordOrEmpty(stored);
}

export function saveWindowState(change: Memory): void {
  store.saveAux(FILE, { ...readWindowState(), ...change });
}
