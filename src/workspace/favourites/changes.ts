/**
 * All changes of the favourites. Each one is saved, and listeners are notified. The exported functions are members of
 * `QZ.watchlist` under the same names.
 */
import { clamp, uid } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import {
  type Favourite,
  type FavouriteGroup,
  markColor,
  MAX_GROUPS,
  MAX_ITEMS,
  MAX_NAME_LENGTH,
  quote,
  toTrimmedText,
} from './favourites-model';
import { saveFavourites, findFavourite, find, findFavouriteGroup, instruments, state } from './favourites-store';

function insertAt<Item>(list: Item[], item: Item, index: number): void {
  list.splice(clamp(Math.floor(index) || 0, 0, list.length), 0, item);
}

/**
 * Applies `edit` to a group or a favourite, and saves the favourites. Returns false if the group or favourite doesn't
 * exist.
 */
function changeAndSave<Found>(found: Found | null | undefined, edit: (found: Found) => unknown): boolean {
  if (!found) return false;
  edit(found);
  saveFavourites();
  return true;
}

function removeFromGroups(group: FavouriteGroup): void {
  const { groups } = state();
  groups.splice(groups.indexOf(group), 1);
}

export function createGroup(name: string): FavouriteGroup | null {
  const { groups } = state();
  const group = { id: uid(), name: toTrimmedText(name, MAX_NAME_LENGTH), collapsed: false, items: [] };
  if (!group.name || groups.length >= MAX_GROUPS) return null;
  groups.push(group);
  saveFavourites();
  return group;
}

export function renameGroup(id: string, newName: string): boolean {
  const name = toTrimmedText(newName, MAX_NAME_LENGTH);
  return name !== '' && changeAndSave(findFavouriteGroup(id), (group) => (group.name = name));
}

export function removeGroup(id: string): boolean {
  return changeAndSave(findFavouriteGroup(id), removeFromGroups);
}

/** Moves a group. `index` is its position among the other groups. */
export function moveGroup(id: string, index: number): boolean {
  return changeAndSave(findFavouriteGroup(id), (group) => {
    removeFromGroups(group);
    insertAt(state().groups, group, index);
  });
}

/** Folds a group, or unfolds it if it is folded. */
export function collapse(id: string): void {
  changeAndSave(findFavouriteGroup(id), (group) => (group.collapsed = !group.collapsed));
}

/**
 * Adds an instrument to the favourites. If it is already there, it stays in its place and is returned. Returns null if
 * the instrument has no market price or the favourites are full.
 */
export function add(groupId: string | null, instrument: unknown): Favourite | null {
  const favouriteInstrument = quote(instrument);
  const existing = findFavourite(favouriteInstrument);
  if (existing) return existing;
  if (!favouriteInstrument || instruments().length >= MAX_ITEMS) return null;
  const item = { id: uid(), q: favouriteInstrument };
  changeAndSave(findFavouriteGroup(groupId) ?? state().groups[0] ?? createGroup(T('Избранное')), (group) => {
    group.items.push(item);
    group.collapsed = false;
  });
  return item;
}

export function setMark(id: string, mark: string | null): boolean {
  return changeAndSave(find(id), ({ item }) => {
    if (mark && markColor(mark)) item.mark = mark;
    else delete item.mark;
  });
}

export function remove(id: string): boolean {
  return changeAndSave(find(id), ({ group, index }) => group.items.splice(index, 1));
}

/** Removes an instrument from the favourites. Returns false if it wasn't among them. */
export function removeQuote(instrument: unknown): boolean {
  return remove(findFavourite(instrument)?.id ?? '');
}

/** Moves a favourite. `index` is its position among the other favourites of the target group, by default the last. */
export function move(id: string, groupId: string, index?: number | null): boolean {
  const target = findFavouriteGroup(groupId);
  if (!target) return false;
  return changeAndSave(find(id), (from) => {
    from.group.items.splice(from.index, 1);
    insertAt(target.items, from.item, index ?? Infinity);
    target.collapsed = false;
  });
}
