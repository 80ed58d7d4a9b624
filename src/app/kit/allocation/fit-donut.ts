/** Sizes of texts that are tried, the largest first. */
const SCALES = [1.35, 1.3, 1.25, 1.2, 1.15, 1.1, 1.05, 1];
const LARGEST_RING = 380;

/** How large a ring and the texts of its legend may grow in a box; null when the plain layout fills it best. */
export function fitDonutToBox(
  width: number,
  height: number,
  rows: number,
  size: number,
): { scale: number; ring: number } | null {
  for (const scale of SCALES) {
    const legend = rows * (21 * scale + 8) + 18 * scale;
    const ring = Math.min(0.72 * width, height - legend, LARGEST_RING);
    if (ring >= size * scale * 0.92) return { scale, ring: Math.floor(ring) };
  }
  return null;
}
