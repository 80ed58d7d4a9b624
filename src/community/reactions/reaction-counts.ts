/** The numbers of reactions to a post or reply. Each user can choose one reaction. */
import type { ReactionKind, Reactions } from '../rules/records';
import { REACTION_KINDS } from './reaction-drawing';

/**
 * Returns the chosen reactions with their counts, the most frequent first. Reactions with the same count keep the order
 * of `REACTION_KINDS`.
 */
export function sortReactionsByCount({ reactions }: Reactions): [ReactionKind, number][] {
  return REACTION_KINDS.map((kind): [ReactionKind, number] => [kind, Number(reactions?.[kind])])
    .filter(([, count]) => count > 0)
    .toSorted(([, a], [, b]) => b - a);
}

export const hasMyReaction = ({ my }: Reactions, kind: string): boolean => my?.includes(kind) === true;

/** The expected numbers after the user has added or removed a reaction. They are shown until the server responds. */
export function predictReactions(current: Reactions, kind: ReactionKind, isAdded: boolean): Required<Reactions> {
  const counts = new Map<string, number>(sortReactionsByCount(current));
  const others = (current.my ?? []).filter((myKind) => myKind !== kind);
  const changeCount = (which: string, by: number): unknown => counts.set(which, (counts.get(which) ?? 0) + by);
  if (isAdded) for (const other of others) changeCount(other, -1);
  changeCount(kind, isAdded ? 1 : -1);
  return { reactions: Object.fromEntries([...counts].filter(([, left]) => left > 0)), my: isAdded ? [kind] : others };
}
