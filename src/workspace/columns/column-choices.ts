/** Stores which columns of each list the user shows, and their widths, on this device. */
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ColumnChoice } from './column-widths';

const RECORD_NAME = 'qz-cols';

let choicesByList: Record<string, unknown> | null = null;

function readChoices(): Record<string, unknown> {
  return (choicesByList ??= recordOrEmpty(store.loadAux(RECORD_NAME)));
}

/**
 * Returns the stored settings of a list's columns. Callers may change the object, and then call `saveColumnSettings`.
 */
export function getColumnChoice(listName: string): ColumnChoice {
  const { w, vis } = recordOrEmpty(readChoices()[listName]);
  const settings = { w: recordOrEmpty(w), vis: recordOrEmpty(vis) };
  readChoices()[listName] = settings;
  return settings;
}

export function resetColumnChoice(listName: string): void {
  delete readChoices()[listName];
}

export function saveColumnChoices(): void {
  store.saveAux(RECORD_NAME, readChoices());
}

/** Makes the next access read the stored record again. */
export function clearColumnChoiceCache(): void {
  choicesByList = null;
}
