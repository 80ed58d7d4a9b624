import { Inflate } from 'fflate';
import { T } from '../../foundation/i18n';
import { ImportBudget, MAX_ENTRY_BYTES, createTooLargeError, UNPACKING_COST } from './import-budget';
import { concatenateBytes } from './format';

/** A slice unpacks into a thousand times its size at most. */
const SLICE = 16 * 1024;
/** A stream that takes more than its longest block without giving anything has ended, or never will. */
const SILENT_SLICES = 8;

export function createDamagedZipError(cause?: unknown): Error {
  return new Error(T('ZIP: данные повреждены'), { cause });
}

/** Unpacks a raw DEFLATE stream. Its size is counted as it comes: what an archive says of it may be a lie. */
export function inflateRaw(bytes: Uint8Array, allowance = new ImportBudget()): Uint8Array {
  if (bytes.length === 0) throw createDamagedZipError();
  const pieces: Uint8Array[] = [];
  let size = 0;
  const stream = new Inflate((piece) => {
    pieces.push(piece);
    size += piece.length;
  });
  for (let at = 0, silent = 0, last = false; !last; at += SLICE) {
    const before = size;
    last = at + SLICE >= bytes.length || silent === SILENT_SLICES;
    try {
      stream.push(bytes.subarray(at, at + SLICE), last);
    } catch (error) {
      throw createDamagedZipError(error);
    }
    allowance.spend(UNPACKING_COST * (size - before));
    if (size > MAX_ENTRY_BYTES) throw createTooLargeError();
    silent = size === before ? silent + 1 : 0;
  }
  return concatenateBytes(pieces);
}
