/** What the person chose for each list's columns. It stays on this device. */
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ColumnChoice } from './widths';

const FILE = 'qz-cols';

let record: Record<string, unknown> | null = null;

function all(): Record<string, unknown> {
  return (record ??= recordOrEmpty(store.loadAux(FILE)));
}

/** To be changed in place. */
export function getColumnChoice(list: string): ColumnChoice {
  const { w, vis } = recordOrEmpty(all()[list]);
  const choice = { w: recordOrEmpty(w), vis: recordOrEmpty(vis) };
  all()[list] = choice;
  return choice;
}

export function resetColumnChoice(list: string): void {
  delete all()[list];
}

export function saveColumnChoices(): void {
  store.saveAux(FILE, all());
}

/** The next use reads the file again. */
export function clearColumnChoiceCache(): void {
  record = null;
}
