/** Which categories or assets have a line, and which of them are drawn. */
import type { Amounts, DayView } from '../../../diary/types';

/** In dollars: less is dust. */
const HELD = 0.004;

/** Keys are "c:" and a category's name, or "a:" and an asset's id. */
export interface AvailableLines {
  /** What is held now, the largest first. */
  current: string[];
  past: string[];
}

export function getLineName(key: string): string {
  return key.slice(2);
}

function keyed(prefix: string, names: readonly string[], now: (name: string) => number): AvailableLines {
  const current = names.filter((name) => now(name) > HELD).toSorted((a, b) => now(b) - now(a));
  const past = names.filter((name) => now(name) <= HELD);
  return { current: current.map((name) => prefix + name), past: past.map((name) => prefix + name) };
}

/** Past ones by how long they were held. */
export function listCategoryLines(all: readonly DayView[], now: Amounts | null | undefined): AvailableLines {
  const days = new Map<string, number>();
  for (const { cats } of all) {
    for (const name in cats) if ((cats[name] ?? 0) > HELD) days.set(name, (days.get(name) ?? 0) + 1);
  }
  const names = [...days].toSorted(([, a], [, b]) => b - a).map(([name]) => name);
  return keyed('c:', names, (name) => now?.[name] ?? 0);
}

/** Those of `ids` that were ever held. */
export function listAssetLines(all: readonly DayView[], now: DayView['a'], ids: readonly string[]): AvailableLines {
  const ever = ids.filter((id) => now?.[id] || all.some(({ a }) => a?.[id]));
  return keyed('a:', ever, (id) => now?.[id]?.v ?? 0);
}

/** An empty choice is the person's wish; one of which nothing is left is none. */
export function selectVisibleLines({ current, past }: AvailableLines, chosen: readonly string[] | null): string[] {
  if (chosen?.length === 0) return [];
  const kept = [...current, ...past].filter((key) => chosen?.includes(key));
  return kept.length > 0 ? kept : current;
}
