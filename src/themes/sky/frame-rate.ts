/** The frame rate that a sky needs. */
import type { Air } from './air';

/** Whether this need exists now, its frame rate, and the rate for the greatest strength of animation. */
export type FrameRateNeed = readonly [holds: boolean, rate: number, atMax?: number];

/** Returns the frame rate of the first need that exists. */
export function chooseFrameRate(
  { cur, animationFactor: pw }: Air,
  night: number,
  needs: readonly FrameRateNeed[],
): number {
  const twinkling = night > 0.3 && cur.cloud < 0.7 ? 6 : 0;
  const [, rate = 0, atMax = rate] = needs.find(([holds]) => holds) ?? [];
  const wanted = Math.max(twinkling, pw >= 1.5 ? atMax : rate);
  return pw < 0.9 ? Math.min(24, wanted) : wanted;
}
