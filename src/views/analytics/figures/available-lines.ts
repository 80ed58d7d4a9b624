/** Which categories or assets the chart of values offers as lines, and which of them are visible. */
import type { Amounts, DayView } from '../../../diary/types';

/** A category or an asset counts as held if its value in dollars is above this limit. */
const MIN_HELD_VALUE = 0.004;

/** The lines to choose from. A key is "c:" with the name of a category, or "a:" with the ID of an asset. */
export interface AvailableLines {
  /** The keys of the lines for categories or assets that are held now, the largest value first. */
  current: string[];
  /** The keys of the lines for categories or assets that were held earlier but aren't held now. */
  past: string[];
}

/** Removes the prefix from a line's key: "c:" before the name of a category, or "a:" before the ID of an asset. */
export function getCategoryNameOrAssetId(lineKey: string): string {
  return lineKey.slice(2);
}

function splitByHolding(
  prefix: string,
  names: readonly string[],
  getCurrentValue: (name: string) => number,
): AvailableLines {
  const current = names
    .filter((name) => getCurrentValue(name) > MIN_HELD_VALUE)
    .toSorted((a, b) => getCurrentValue(b) - getCurrentValue(a));
  const past = names.filter((name) => getCurrentValue(name) <= MIN_HELD_VALUE);
  return { current: current.map((name) => prefix + name), past: past.map((name) => prefix + name) };
}

/**
 * Returns the chart lines of all categories that ever had a value. Past categories are sorted by how long they were
 * held, the longest first.
 */
export function listAvailableCategoryLines(
  dayViews: readonly DayView[],
  currentValues: Amounts | null | undefined,
): AvailableLines {
  const daysHeld = new Map<string, number>();
  for (const { cats } of dayViews) {
    for (const name in cats) if ((cats[name] ?? 0) > MIN_HELD_VALUE) daysHeld.set(name, (daysHeld.get(name) ?? 0) + 1);
  }
  const names = [...daysHeld].toSorted(([, a], [, b]) => b - a).map(([name]) => name);
  return splitByHolding('c:', names, (name) => currentValues?.[name] ?? 0);
}

/** Returns the chart lines of the given assets. Assets that were never held are left out. */
export function listAvailableAssetLines(
  dayViews: readonly DayView[],
  currentAssets: DayView['a'],
  ids: readonly string[],
): AvailableLines {
  const heldIds = ids.filter((id) => currentAssets?.[id] || dayViews.some(({ a }) => a?.[id]));
  return splitByHolding('a:', heldIds, (id) => currentAssets?.[id]?.v ?? 0);
}

/**
 * Returns the keys of the lines that are drawn. If the user has deselected all lines, there are none. If the user
 * hasn't selected anything yet, or none of the selected lines exists any more, all current lines are drawn.
 */
export function selectVisibleChartLines(
  { current, past }: AvailableLines,
  selectedKeys: readonly string[] | null,
): string[] {
  if (selectedKeys?.length === 0) return [];
  const selected = [...current, ...past].filter((key) => selectedKeys?.includes(key));
  return selected.length > 0 ? selected : current;
}

/**
 * Returns what is stored for the lines that the user has selected. All current lines are the default, which is stored
 * as null, so that the chart also shows what is bought later.
 */
export function getSelectionToStore({ current }: AvailableLines, selectedKeys: ReadonlySet<string>): string[] | null {
  const isDefault = selectedKeys.size === current.length && current.every((key) => selectedKeys.has(key));
  return isDefault ? null : [...selectedKeys];
}
