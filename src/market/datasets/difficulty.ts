/** The Bitcoin network's difficulty adjustments and its next halving. */
import { MINUTE } from '../../foundation/time/durations';
import type { DifficultyAdjustment, NetworkDifficulty } from './types';

export const ADJUSTMENT_BLOCKS = 2016;
const HALVING_BLOCKS = 210_000;
const BLOCK_TIME = 10 * MINUTE;
const HALVINGS = ['2012-11-28', '2016-07-09', '2020-05-11', '2024-04-20'];

/**
 * Sorts the difficulty adjustments by day and calculates their changes. Rows before the first known block height also
 * get their heights, if there is exactly one row for each adjustment. Later rows without a height are left out. If no
 * height is known at all, the rows are only sorted.
 */
export function calculateDifficultyChanges(history: readonly DifficultyAdjustment[] = []): DifficultyAdjustment[] {
  const sorted = history.toSorted((a, b) => a.d.localeCompare(b.d) || (a.height ?? 0) - (b.height ?? 0));
  const known = sorted.filter(({ height }) => height);
  const [first] = known;
  if (!first?.height) return sorted;
  const older = sorted.filter(({ height, d }) => !height && d < first.d);
  const oneForEach = older.length === first.height / ADJUSTMENT_BLOCKS - 1;
  const counted = oneForEach ? older.map((row, i) => ({ ...row, height: (i + 1) * ADJUSTMENT_BLOCKS })) : older;
  return [...counted, ...known].map((row, i, rows) => {
    const before = rows[i - 1];
    if (!before?.difficulty) return row;
    const rowsMissing = row.height && before.height && row.height - before.height !== ADJUSTMENT_BLOCKS;
    return rowsMissing && row.change != null ? row : { ...row, change: row.difficulty / before.difficulty - 1 };
  });
}

export interface Halving {
  /** The block height at which the reward is halved. */
  at: number;
  /** The number of blocks until the halving. */
  left: number;
  /** The expected time of the halving. */
  eta: number;
  /** The current reward for a block, in bitcoins. */
  reward: number;
  progress: number;
  prev: { h: number; d: string } | null;
  /** The average time between blocks, in milliseconds. */
  avg: number;
}

/** Calculates the next halving. Null while the current block height is unknown. */
export function calculateNextHalving({ tip, next }: NetworkDifficulty): Halving | null {
  const seen = tip?.height ?? (next?.height != null && next.blocks != null ? next.height - next.blocks : null);
  if (seen === null) return null;
  const avg = tip?.avg && tip.avg > BLOCK_TIME / 2 && tip.avg < BLOCK_TIME * 2 ? tip.avg : BLOCK_TIME;
  const seenAt = tip?.at ?? Date.now();
  const height = seen + Math.max(0, Math.floor((Date.now() - seenAt) / avg));
  const past = Math.floor(height / HALVING_BLOCKS);
  const at = (past + 1) * HALVING_BLOCKS;
  const d = HALVINGS[past - 1];
  return {
    at,
    left: at - height,
    // The time is calculated from the last known block, not from now, so that a countdown runs evenly.
    eta: seenAt + (at - seen) * avg,
    reward: 50 / 2 ** past,
    progress: (height % HALVING_BLOCKS) / HALVING_BLOCKS,
    prev: d ? { h: past * HALVING_BLOCKS, d } : null,
    avg,
  };
}
