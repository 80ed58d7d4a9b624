import type { DocumentPatch } from '../patch';
import type { DiaryPort, DataOwner } from '../diary-port';

/**
 * Returns the part of a patch that changes data of the given owners, for example only data that all portfolios share
 * ("app"). Returns null if nothing is left.
 */
export function filterPatchByOwner(
  patch: DocumentPatch | null,
  { ownerOf }: Pick<DiaryPort, 'ownerOf'>,
  ...owners: DataOwner[]
): DocumentPatch | null {
  if (patch === null || !('entries' in patch)) return null;
  const entries = patch.entries.flatMap(([field, change]): typeof patch.entries => {
    if (field !== 'settings') return owners.includes(ownerOf(field)) ? [[field, change]] : [];
    const inside = change && 'entries' in change ? change.entries : [];
    const theirs = inside.filter(([setting]) => owners.includes(ownerOf(field, setting)));
    return theirs.length > 0 ? [[field, { entries: theirs }]] : [];
  });
  return entries.length > 0 ? { entries } : null;
}
