/**
 * The groups of shortcut buttons on the operations screen, as the user arranged them. They are stored in the settings
 * and apply to all portfolios. Every shortcut is in exactly one group, whatever the settings contain.
 */
import { QZ } from '../foundation/qz';
import type { ManualOperationType } from './ledger/operations';
import { getOpenDiary } from './opening/open-diary';
import { clamp, createUniqueId } from '../foundation/helpers';

export interface ShortcutGroup {
  id: string;
  /** The name as the user entered it. The default name is translated when it is shown. */
  name: string;
  items: string[];
}

const NAMES: Record<ManualOperationType | 'new-asset' | 'stake', string> = {
  buy: 'Покупка',
  sell: 'Продажа',
  deposit: 'Пополнение',
  withdraw: 'Вывод',
  transfer: 'Конвертация',
  income: 'Доход',
  loss: 'Убыток',
  adjust: 'Корректировка',
  realloc: 'Перераспределение',
  'new-asset': 'Новый актив',
  stake: 'Стейкинг',
};
const actions = Object.entries(NAMES);

const IDS: readonly string[] = actions.map(([id]) => id);
const MOST_GROUPS = 20;
const LONGEST_NAME = 60;
const GROUP_ID = /^[\w-]{1,80}$/;
const DEFAULT = { id: 'main', name: 'Операции' } as const;

function trimName(name: unknown): string {
  return String(name ?? '')
    .trim()
    .slice(0, LONGEST_NAME);
}

function toList(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function normalizeGroups(stored: unknown, order: unknown): ShortcutGroup[] {
  const groups = new Map<string, ShortcutGroup>();
  const left = new Set(IDS);
  const take = (items: unknown): string[] =>
    toList(items)
      .map(String)
      .filter((id) => left.delete(id));
  for (const group of toList(stored).slice(0, MOST_GROUPS) as (Partial<ShortcutGroup> | null)[]) {
    const id = group?.id;
    if (typeof id !== 'string' || !GROUP_ID.test(id) || groups.has(id)) continue;
    groups.set(id, { id, name: trimName(group?.name) || DEFAULT.name, items: take(group?.items) });
  }
  const [first = { ...DEFAULT, items: [] }, ...rest] = groups.values();
  first.items.push(...take(order), ...take(IDS));
  return [first, ...rest];
}

function groups(): ShortcutGroup[] {
  const settings = getOpenDiary()?.settings;
  return normalizeGroups(settings?.opActionGroups, settings?.opOrder);
}

function replace(wanted: readonly ShortcutGroup[]): ShortcutGroup[] {
  const settings = getOpenDiary()?.settings;
  const kept = normalizeGroups(wanted, settings?.opOrder);
  if (settings) {
    settings.opActionGroups = kept;
    settings.opOrder = kept.flatMap(({ items }) => items);
    QZ.app?.save();
  }
  return kept;
}

/**
 * Lets `update` change the user's shortcut groups, and saves them if `update` returns true. Returns what `update` has
 * returned.
 */
function change(update: (all: ShortcutGroup[]) => boolean): boolean {
  const all = groups();
  const changed = update(all);
  if (changed) replace(all);
  return changed;
}

function create(name: string): string | null {
  const id = `opg_${createUniqueId()}`;
  const made = change((all) => {
    if (!trimName(name) || all.length >= MOST_GROUPS) return false;
    return all.push({ id, name: trimName(name), items: [] }) > 0;
  });
  return made ? id : null;
}

/** Renames a group of shortcuts and saves the change. Returns false if the name is empty or the group doesn't exist. */
function rename(id: string, name: string): boolean {
  return change((all) => {
    const group = all.find((one) => one.id === id);
    if (!group || !trimName(name)) return false;
    group.name = trimName(name);
    return true;
  });
}

/**
 * Deletes a group and moves its shortcuts to the first remaining one. Returns false if the group doesn't exist, or if
 * it is the only one, which can't be deleted.
 */
function remove(id: string): boolean {
  return change((all) => {
    const at = all.findIndex((one) => one.id === id);
    if (at < 0 || all.length < 2) return false;
    const [removed] = all.splice(at, 1);
    all[0]?.items.push(...(removed?.items ?? []));
    return true;
  });
}

function moveGroup(id: string, step: number): boolean {
  return change((all) => {
    const from = all.findIndex((one) => one.id === id);
    const to = from + step;
    if (from < 0 || to < 0 || to >= all.length) return false;
    all.splice(to, 0, ...all.splice(from, 1));
    return true;
  });
}

/**
 * Moves a shortcut into the group `id`. `place` is the new index, counted without the shortcut itself. Without `place`
 * the shortcut moves to the end. Returns false if the group or the shortcut doesn't exist.
 */
function move(action: string, id: string, place?: number): boolean {
  return change((all) => {
    const group = all.find((one) => one.id === id);
    if (!group || !IDS.includes(action)) return false;
    for (const one of all) one.items = one.items.filter((item) => item !== action);
    const end = group.items.length;
    const at = place !== undefined && Number.isFinite(place) ? clamp(Math.floor(place), 0, end) : end;
    group.items.splice(at, 0, action);
    return true;
  });
}

function reset(): ShortcutGroup[] {
  return replace([{ ...DEFAULT, items: [...IDS] }]);
}

export const operationActions = { actions, groups, replace, create, rename, remove, moveGroup, move, reset };
QZ.operationActions = operationActions;
