/** Stores which columns of each list the user shows, and their widths, on this device. */
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ColumnChoice } from './widths';

const FILE = 'qz-cols';

let record: Record<string, unknown> | null = null;

function all(): Record<string, unknown> {
  return (record ??= recordOrEmpty(store.loadAux(FILE)));
}

/** Returns the stored choice for a list. Change the object and call `saveColumnChoices` afterwards. */
export function getColumnChoice(listName: string): ColumnChoice {
  const { w, vis } = recordOrEmpty(all()[listName]);
  const choice = { w: recordOrEmpty(w), vis: recordOrEmpty(vis) };
  all()[listName] = choice;
  return choice;
}

export function resetColumnChoice(listName: string): void {
  delete all()[listName];
}

export function saveColumnChoices(): void {
  store.saveAux(FILE, all());
}

/** Makes the next access read the stored record again. */
export function clearColumnChoiceCache(): void {
  record = null;
}
