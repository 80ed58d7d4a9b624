/** The state of the trading window that this device stores. */
import { store } from '../../../foundation/store';
import { recordOrEmpty } from '../../../foundation/type-guards';

/**
 * `x` and `y` are the trading window's position, as fractions of the space in which it can move. `min` and `pin` tell
 * whether the window is minimised and whether it is pinned. `unit` is the unit in which the user enters the amount of
 * an order.
 */
type TradeWindowState = Partial<Record<'unit' | 'x' | 'y' | 'min' | 'pin', unknown>>;

const RECORD_NAME = 'qz-ticket';

export function readTradeWindowState(): TradeWindowState {
  const stored = store.loadAux(RECORD_NAME);
  return recordOrEmpty(stored);
}

export function saveTradeWindowState(change: TradeWindowState): void {
  store.saveAux(RECORD_NAME, { ...readTradeWindowState(), ...change });
}
