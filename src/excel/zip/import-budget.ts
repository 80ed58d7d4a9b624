/** Limits the memory and time of an import, because a small file may unpack into gigabytes. */
import { T } from '../../foundation/i18n';

const MB = 2 ** 20;
export const MAX_ENTRY_BYTES = 128 * MB;
const MAX_IMPORT_BYTES = 512 * MB;
/** The estimated memory of a cell, text or style, in bytes. In the file it may take only a few bytes. */
export const ITEM_MEMORY_COST = 120;
/**
 * How many bytes of the import budget each unpacked byte uses. It is more than one because unpacking blocks the page,
 * so the budget also limits the time. A workbook with ten years of fifty assets just fits.
 */
export const UNPACKING_COST = 4;

export function createFileTooLargeError(): Error {
  return new Error(T('Файл слишком велик'));
}

/** The number of bytes that an import may still use for all of its files together. */
export class ImportMemoryBudget {
  #left: number;

  constructor(bytes = MAX_IMPORT_BYTES) {
    this.#left = bytes;
  }

  spend(bytes: number): void {
    this.#left -= bytes;
    if (this.#left < 0) throw createFileTooLargeError();
  }
}
