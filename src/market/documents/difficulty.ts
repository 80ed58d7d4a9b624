/** The Bitcoin network's adjustments of its difficulty, and its next halving. */
import { MINUTE } from '../../foundation/time/durations';
import type { DifficultyAdjustment, NetworkDifficulty } from './types';

export const ADJUSTMENT_BLOCKS = 2016;
const HALVING_BLOCKS = 210_000;
const BLOCK_TIME = 10 * MINUTE;
const HALVINGS = ['2012-11-28', '2016-07-09', '2020-05-11', '2024-04-20'];

/** In day order. Where heights are known, a row without one is a point of a chart and no adjustment. */
export function mkDiffRows(history: readonly DifficultyAdjustment[] = []): DifficultyAdjustment[] {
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
  /** Its height, the blocks left, its moment. */
  at: number;
  left: number;
  eta: number;
  /** For a block now. */
  reward: number;
  progress: number;
  prev: { h: number; d: string } | null;
  /** The time of a block that was counted with. */
  avg: number;
}

export function mkHalving({ tip, next }: NetworkDifficulty): Halving | null {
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
    // From the block that was seen, not from now: a countdown to it runs evenly.
    eta: seenAt + (at - seen) * avg,
    reward: 50 / 2 ** past,
    progress: (height % HALVING_BLOCKS) / HALVING_BLOCKS,
    prev: d ? { h: past * HALVING_BLOCKS, d } : null,
    avg,
  };
}
