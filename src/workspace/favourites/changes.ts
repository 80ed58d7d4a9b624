/** Everything that a person does to the favourites. Each change is saved, and the panels hear of it. */
import { clamp, uid } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { type Favourite, type Group, markColor, MAX_GROUPS, MAX_ITEMS, NAME_LENGTH, quote, textOf } from './model';
import { commit, favouriteOf, find, groupOf, instruments, state } from './record';

function insert<Item>(list: Item[], item: Item, index: number): void {
  list.splice(clamp(Math.floor(index) || 0, 0, list.length), 0, item);
}

/** False when there is nothing to change. */
function change<Found>(found: Found | null | undefined, edit: (found: Found) => unknown): boolean {
  if (!found) return false;
  edit(found);
  commit();
  return true;
}

function takeOut(group: Group): void {
  const { groups } = state();
  groups.splice(groups.indexOf(group), 1);
}

export function createGroup(given: string): Group | null {
  const { groups } = state();
  const group = { id: uid(), name: textOf(given, NAME_LENGTH), collapsed: false, items: [] };
  if (!group.name || groups.length >= MAX_GROUPS) return null;
  groups.push(group);
  commit();
  return group;
}

export function renameGroup(id: string, given: string): boolean {
  const name = textOf(given, NAME_LENGTH);
  return name !== '' && change(groupOf(id), (group) => (group.name = name));
}

export function removeGroup(id: string): boolean {
  return change(groupOf(id), takeOut);
}

/** The index counts the other groups. */
export function moveGroup(id: string, index: number): boolean {
  return change(groupOf(id), (group) => {
    takeOut(group);
    insert(state().groups, group, index);
  });
}

export function collapse(id: string): void {
  change(groupOf(id), (group) => (group.collapsed = !group.collapsed));
}

/** One that is there already stays where it is. */
export function add(groupId: string | null, given: unknown): Favourite | null {
  const q = quote(given);
  const there = favouriteOf(q);
  if (there) return there;
  if (!q || instruments().length >= MAX_ITEMS) return null;
  const item = { id: uid(), q };
  change(groupOf(groupId) ?? state().groups[0] ?? createGroup(T('Избранное')), (group) => {
    group.items.push(item);
    group.collapsed = false;
  });
  return item;
}

export function setMark(id: string, mark: string | null): boolean {
  return change(find(id), ({ item }) => {
    if (mark && markColor(mark)) item.mark = mark;
    else delete item.mark;
  });
}

export function remove(id: string): boolean {
  return change(find(id), ({ group, index }) => group.items.splice(index, 1));
}

export function removeQuote(given: unknown): boolean {
  return remove(favouriteOf(given)?.id ?? '');
}

/** The index counts the target's other favourites; without one it goes to the end. */
export function move(id: string, groupId: string, index?: number | null): boolean {
  const target = groupOf(groupId);
  if (!target) return false;
  return change(find(id), (from) => {
    from.group.items.splice(from.index, 1);
    insert(target.items, from.item, index ?? Infinity);
    target.collapsed = false;
  });
}
