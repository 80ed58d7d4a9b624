/** Chooses the frame rate of the autumn and winter themes by what is moving. */
import type { Air } from './air';

/**
 * A reason for a frame rate, such as falling snow: whether it applies now, the rate, and a higher rate for the
 * strongest animation setting.
 */
export type FrameRateNeed = readonly [holds: boolean, rate: number, atMax?: number];

/**
 * Returns the frame rate of the first need that applies, or 0 if none does. Twinkling stars raise it to at least 6, and
 * a weak animation setting limits it to 24.
 */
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
