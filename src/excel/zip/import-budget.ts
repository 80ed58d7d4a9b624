/** A small file may unpack into gigabytes. Whoever reads one counts what it takes, and gives up in time. */
import { T } from '../../foundation/i18n';

const MB = 2 ** 20;
export const MAX_ENTRY_BYTES = 128 * MB;
const MOST_OF_IMPORT = 512 * MB;
/** The memory of one cell, string or style that is kept: far more than the few bytes that spell it. */
export const ITEM_MEMORY_COST = 120;
/**
 * Work is counted as bytes too, since the page stands still meanwhile: this many for each byte that is unpacked.
 * Ten years of fifty assets in one workbook just fit, and no file takes much longer than that one.
 */
export const UNPACKING_COST = 4;

export function createTooLargeError(): Error {
  return new Error(T('Файл слишком велик'));
}

/** The bytes that one import may still take, over all of its files. */
export class ImportBudget {
  #left: number;

  constructor(bytes = MOST_OF_IMPORT) {
    this.#left = bytes;
  }

  spend(bytes: number): void {
    this.#left -= bytes;
    if (this.#left < 0) throw createTooLargeError();
  }
}
