/** How many frames a second a sky asks for. */
import type { Air } from './air';

/** Whether it holds now, the rate that it wants, and the rate at the greatest power. */
export type Need = readonly [holds: boolean, rate: number, atMax?: number];

/** The first need that holds sets the pace. */
export function skyFrameRate({ cur, pw }: Air, night: number, needs: readonly Need[]): number {
  const twinkling = night > 0.3 && cur.cloud < 0.7 ? 6 : 0;
  const [, rate = 0, atMax = rate] = needs.find(([holds]) => holds) ?? [];
  const wanted = Math.max(twinkling, pw >= 1.5 ? atMax : rate);
  return pw < 0.9 ? Math.min(24, wanted) : wanted;
}
