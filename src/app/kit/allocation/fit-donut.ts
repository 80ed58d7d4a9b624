/** Scales of the legend's text that are tried, the largest first. */
const SCALES = [1.35, 1.3, 1.25, 1.2, 1.15, 1.1, 1.05, 1];
const LARGEST_RING = 380;

/**
 * Returns how large the ring and the legend's texts can be in a box; null if the box is too small, so that the normal
 * layout is used.
 */
export function fitDonutToBox(
  boxWidth: number,
  boxHeight: number,
  legendRows: number,
  defaultDiameter: number,
): { scale: number; ring: number } | null {
  for (const scale of SCALES) {
    const legend = legendRows * (21 * scale + 8) + 18 * scale;
    const diameter = Math.min(0.72 * boxWidth, boxHeight - legend, LARGEST_RING);
    if (diameter >= defaultDiameter * scale * 0.92) return { scale, ring: Math.floor(diameter) };
  }
  return null;
}
