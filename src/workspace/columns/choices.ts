/** What the person chose for each list's columns. It stays on this device. */
import { isRecord } from '../../foundation/helpers';
import { store } from '../../foundation/store';
import type { Choice } from './widths';

const FILE = 'qz-cols';

let record: Record<string, unknown> | null = null;

function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {};
}

function all(): Record<string, unknown> {
  return (record ??= asRecord(store.loadAux(FILE)));
}

/** To be changed in place. */
export function choiceOf(list: string): Choice {
  const { w, vis } = asRecord(all()[list]);
  const choice = { w: asRecord(w), vis: asRecord(vis) };
  all()[list] = choice;
  return choice;
}

export function dropChoice(list: string): void {
  delete all()[list];
}

export function saveChoices(): void {
  store.saveAux(FILE, all());
}

/** The next use reads the file again. */
export function forgetChoices(): void {
  record = null;
}
