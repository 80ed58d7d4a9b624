import { Inflate } from 'fflate';
import { T } from '../../foundation/i18n';
import { ImportMemoryBudget, MAX_ENTRY_BYTES, createFileTooLargeError, UNPACKING_COST } from './import-budget';
import { concatenateBytes } from './format';

/**
 * Compressed data is unpacked in slices of this many bytes. The size limits are checked after each slice, which can
 * grow at most about a thousandfold.
 */
const SLICE_BYTES = 16 * 1024;
/**
 * If this many slices of packed data in a row give no output, unpacking stops, because the data is complete or damaged.
 * Valid data gives output sooner: a block that can only be unpacked as a whole has at most 64 KB.
 */
const MAX_SLICES_WITHOUT_OUTPUT = 8;

export function createDamagedZipError(cause?: unknown): Error {
  return new Error(T('ZIP: данные повреждены'), { cause });
}

/**
 * Unpacks raw DEFLATE data. The size is checked while unpacking, because the size stated in the archive may be wrong.
 */
export function inflateRaw(bytes: Uint8Array, budget = new ImportMemoryBudget()): Uint8Array {
  if (bytes.length === 0) throw createDamagedZipError();
  const pieces: Uint8Array[] = [];
  let size = 0;
  const stream = new Inflate((piece) => {
    pieces.push(piece);
    size += piece.length;
  });
  for (let at = 0, slicesWithoutOutput = 0, last = false; !last; at += SLICE_BYTES) {
    const before = size;
    last = at + SLICE_BYTES >= bytes.length || slicesWithoutOutput === MAX_SLICES_WITHOUT_OUTPUT;
    try {
      stream.push(bytes.subarray(at, at + SLICE_BYTES), last);
    } catch (error) {
      throw createDamagedZipError(error);
    }
    budget.spend(UNPACKING_COST * (size - before));
    if (size > MAX_ENTRY_BYTES) throw createFileTooLargeError();
    slicesWithoutOutput = size === before ? slicesWithoutOutput + 1 : 0;
  }
  return concatenateBytes(pieces);
}
