/** What the person chose for each list's columns. It stays on this device. */
import { store } from '../../foundation/store';
import { recordOr } from '../../foundation/untrusted';
import type { Choice } from './widths';

const FILE = 'qz-cols';

let record: Record<string, unknown> | null = null;

function all(): Record<string, unknown> {
  return (record ??= recordOr(store.loadAux(FILE)));
}

/** To be changed in place. */
export function choiceOf(list: string): Choice {
  const { w, vis } = recordOr(all()[list]);
  const choice = { w: recordOr(w), vis: recordOr(vis) };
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
