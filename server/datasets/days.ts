/** Returns the day as "YYYY-MM-DD" in UTC. */
export function toUtcDay(ms: number): string {
  return new Date(ms).toISOString().slice(0, 10);
}

export type DayValue = readonly [day: string, value: number];

/**
 * Merges lists into one row per day, the oldest first. If several lists have the same day, the last list's row is used.
 */
export function mergeByDay<Row extends readonly [string, ...unknown[]]>(
  ...lists: (readonly Row[] | undefined)[]
): Row[] {
  const rows = new Map(lists.flatMap((list) => list ?? []).map((row) => [row[0], row]));
  return [...rows.values()].toSorted(([a], [b]) => (a < b ? -1 : 1));
}

export function roundTo(value: number, decimals: number): number {
  return Number(value.toFixed(decimals));
}
