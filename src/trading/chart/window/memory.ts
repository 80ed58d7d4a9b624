/** What this device remembers of the trading window. */
import { store } from '../../../foundation/store';
import { recordOr } from '../../../foundation/untrusted';

/** `x` and `y` are shares of the room that the window has to move in. */
type Memory = Partial<Record<'unit' | 'x' | 'y' | 'min' | 'pin', unknown>>;

const FILE = 'qz-ticket';

export function remembered(): Memory {
  const stored = store.loadAux(FILE);
  return recordOr(stored);
}

export function remember(change: Memory): void {
  store.saveAux(FILE, { ...remembered(), ...change });
}
