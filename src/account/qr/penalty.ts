/** Rates how hard a QR code is to read, so that the mask with the most readable result can be chosen. */
import { sum } from '../../foundation/lists';
import type { QrMatrix } from './qr-matrix';

const FINDER_LIKE_PATTERN = /(?=10111010000|00001011101)/g;

function calculateLinePenalty(line: string): number {
  const runs = (line.match(/0{5,}|1{5,}/g) ?? []).map((run) => run.length - 2);
  return sum(runs) + 40 * (line.match(FINDER_LIKE_PATTERN)?.length ?? 0);
}

function calculateBlockPenalty(row: readonly number[], below: readonly number[] = []): number {
  return 3 * row.filter((module, j) => module === row[j + 1] && module === below[j] && module === below[j + 1]).length;
}

/**
 * Returns a penalty for patterns that make a QR code hard to read: long runs and blocks of one colour, sequences that
 * look like a finder pattern, and too many dark or light modules.
 */
export function calculateMaskPenalty(rows: QrMatrix): number {
  const columns = rows.map((_, j) => rows.map((row) => row[j]));
  const all = rows.length ** 2;
  return (
    sum([...rows, ...columns].map((line) => calculateLinePenalty(line.join('')))) +
    sum(rows.map((row, i) => calculateBlockPenalty(row, rows[i + 1]))) +
    10 * Math.floor(Math.abs(20 * sum(rows.flat()) - 10 * all) / all)
  );
}
