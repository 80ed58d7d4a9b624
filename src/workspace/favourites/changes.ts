/** All changes of the favourites. Each one is saved, and listeners are notified. */
import { clamp, createUniqueId } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import {
  type Favourite,
  type FavouriteGroup,
  getFavouriteColourCode,
  MAX_FAVOURITE_GROUPS,
  MAX_FAVOURITES,
  MAX_NAME_LENGTH,
  parseFavouriteInstrument,
  toTrimmedText,
} from './favourites-model';
import {
  saveFavourites,
  findFavourite,
  findFavouriteById,
  findFavouriteGroup,
  listFavouriteInstruments,
  getFavourites,
} from './favourites-store';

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
  const { groups } = getFavourites();
  groups.splice(groups.indexOf(group), 1);
}

export function createFavouriteGroup(name: string): FavouriteGroup | null {
  const { groups } = getFavourites();
  const group = { id: createUniqueId(), name: toTrimmedText(name, MAX_NAME_LENGTH), collapsed: false, items: [] };
  if (!group.name || groups.length >= MAX_FAVOURITE_GROUPS) return null;
  groups.push(group);
  saveFavourites();
  return group;
}

export function renameFavouriteGroup(id: string, newName: string): boolean {
  const name = toTrimmedText(newName, MAX_NAME_LENGTH);
  return name !== '' && changeAndSave(findFavouriteGroup(id), (group) => (group.name = name));
}

export function removeFavouriteGroup(id: string): boolean {
  return changeAndSave(findFavouriteGroup(id), removeFromGroups);
}

/** Moves a group. `index` is its position among the other groups. */
export function moveFavouriteGroup(id: string, index: number): boolean {
  return changeAndSave(findFavouriteGroup(id), (group) => {
    removeFromGroups(group);
    insertAt(getFavourites().groups, group, index);
  });
}

/** Folds a group, or unfolds it if it is folded. */
export function toggleFavouriteGroup(id: string): void {
  changeAndSave(findFavouriteGroup(id), (group) => (group.collapsed = !group.collapsed));
}

/**
 * Adds an instrument to the favourites. If it is already there, it stays in its place and is returned. Returns null if
 * the instrument has no market price or the favourites are full.
 */
export function addFavourite(groupId: string | null, instrument: unknown): Favourite | null {
  const favouriteInstrument = parseFavouriteInstrument(instrument);
  const existing = findFavourite(favouriteInstrument);
  if (existing) return existing;
  if (!favouriteInstrument || listFavouriteInstruments().length >= MAX_FAVOURITES) return null;
  const item = { id: createUniqueId(), q: favouriteInstrument };
  changeAndSave(
    findFavouriteGroup(groupId) ?? getFavourites().groups[0] ?? createFavouriteGroup(T('Избранное')),
    (group) => {
      group.items.push(item);
      group.collapsed = false;
    },
  );
  return item;
}

export function setFavouriteColour(id: string, mark: string | null): boolean {
  return changeAndSave(findFavouriteById(id), ({ item }) => {
    if (mark && getFavouriteColourCode(mark)) item.mark = mark;
    else delete item.mark;
  });
}

export function removeFavourite(id: string): boolean {
  return changeAndSave(findFavouriteById(id), ({ group, index }) => group.items.splice(index, 1));
}

/** Removes an instrument from the favourites. Returns false if it wasn't among them. */
export function removeFavouriteInstrument(instrument: unknown): boolean {
  return removeFavourite(findFavourite(instrument)?.id ?? '');
}

/** Moves a favourite. `index` is its position among the other favourites of the target group, by default the last. */
export function moveFavourite(id: string, groupId: string, index?: number | null): boolean {
  const target = findFavouriteGroup(groupId);
  if (!target) return false;
  return changeAndSave(findFavouriteById(id), (from) => {
    from.group.items.splice(from.index, 1);
    insertAt(target.items, from.item, index ?? Infinity);
    target.collapsed = false;
  });
}
