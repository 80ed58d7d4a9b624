/** Describes how the favourites are stored. The functions read them from a stored value and skip invalid entries. */
import { createUniqueId } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { isValidLogoId } from '../../foundation/pictures/logos/images';
import { isRecord } from '../../foundation/type-guards';
import {
  getCommonPairSymbol,
  AVERAGE_EXCHANGE,
  DEFAULT_EXCHANGE,
  isExchangeOrAverage,
} from '../../market/exchanges/exchanges';
import type { QuoteItem } from '../../market/types';

export interface Favourite {
  id: string;
  /**
   * The instrument itself, not an asset. A favourite therefore stays when the asset is deleted or another portfolio is
   * opened.
   */
  q: QuoteItem;
  mark?: string;
}

export interface FavouriteGroup {
  id: string;
  name: string;
  collapsed: boolean;
  items: Favourite[];
}

export interface Favourites {
  v: 1;
  groups: FavouriteGroup[];
}

export const MAX_FAVOURITE_GROUPS = 40;
/** The maximum number of favourites in all groups together. */
export const MAX_FAVOURITES = 500;
export const MAX_NAME_LENGTH = 64;

/** The colour marks that the user can give to a favourite. The labels are Russian phrases. */
export const FAVOURITE_COLOURS: readonly (readonly [name: string, colour: string, label: string])[] = [
  ['red', '#F2495C', 'Красная'],
  ['orange', '#FF9F43', 'Оранжевая'],
  ['yellow', '#F6C744', 'Жёлтая'],
  ['green', '#2ECC71', 'Зелёная'],
  ['cyan', '#2BD9C5', 'Бирюзовая'],
  ['blue', '#3D8BFF', 'Синяя'],
  ['violet', '#A57BFF', 'Фиолетовая'],
  ['pink', '#FF6FB5', 'Розовая'],
];

/** Returns the colour of a mark as a hex code, or null if there is no mark of this name. */
export function getFavouriteColourCode(mark: unknown): string | null {
  return FAVOURITE_COLOURS.find(([name]) => name === mark)?.[1] ?? null;
}

export function toTrimmedText(value: unknown, maxLength = 120): string {
  return typeof value === 'string' ? value.trim().slice(0, maxLength) : '';
}

/**
 * Reads an instrument. Returns null if it has no symbol or an unknown data source, because it then has no market price.
 * If it is an exchange's pair against USDT, its source is replaced by the average price of all exchanges, so that the
 * same coin from two exchanges is one favourite.
 */
export function parseFavouriteInstrument(value: unknown): QuoteItem | null {
  if (!isRecord(value)) return null;
  const [source, symbol] = [toTrimmedText(value['src'], 24) || DEFAULT_EXCHANGE, toTrimmedText(value['sym'], 100)];
  if (!symbol || (source !== 'tv' && !isExchangeOrAverage(source))) return null;
  const pair = getCommonPairSymbol(source, symbol);
  const sym = pair ?? symbol;
  const item: QuoteItem = {
    src: pair ? AVERAGE_EXCHANGE : source,
    sym,
    name: toTrimmedText(value['name'], 100) || sym,
  };
  for (const field of ['sub2', 'type', 'cur', 'yf'] as const) {
    const text = toTrimmedText(value[field]);
    if (text) item[field] = text;
  }
  const { alt } = value;
  const logo = toTrimmedText(value['logo']);
  if (isValidLogoId(logo)) item.logo = logo;
  if (Array.isArray(alt)) item.alt = alt.slice(0, 8).flatMap((ticker) => toTrimmedText(ticker, 100) || []);
  if (value['tr'] === true) item.tr = true;
  return item;
}

/** The key by which the favourites recognise an instrument; empty if it has no market price. */
export function getFavouriteKey(value: unknown): string {
  const item = parseFavouriteInstrument(value);
  return item ? `${item.src}:${item.sym}` : '';
}

/** Returns the stored id, or a new one if it is empty or already used. */
function getUniqueId(stored: unknown, usedIds: Set<string>): string {
  let id = toTrimmedText(stored, 80);
  while (!id || usedIds.has(id)) id = createUniqueId();
  usedIds.add(id);
  return id;
}

/**
 * The group that a user gets before creating one. Its id is the same on every device, so that two devices' first
 * favourites are merged into one group.
 */
const DEFAULT_GROUP = { id: 'first' };

export function parseFavourites(stored: unknown): Favourites {
  const listed: unknown[] = isRecord(stored) && Array.isArray(stored['groups']) ? stored['groups'] : [DEFAULT_GROUP];
  const [groupIds, itemIds, keys] = [new Set<string>(), new Set<string>(), new Set<string>()];
  const favourite = (entry: unknown): Favourite[] => {
    if (!isRecord(entry) || keys.size >= MAX_FAVOURITES) return [];
    const { id, mark } = entry;
    const q = parseFavouriteInstrument(entry['q']);
    if (!q || keys.has(getFavouriteKey(q))) return [];
    keys.add(getFavouriteKey(q));
    return [{ id: getUniqueId(id, itemIds), q, ...(getFavouriteColourCode(mark) && { mark: String(mark) }) }];
  };
  const group = ({ id, name, collapsed, items }: Record<string, unknown>): FavouriteGroup => ({
    id: getUniqueId(id, groupIds),
    name: toTrimmedText(name, MAX_NAME_LENGTH) || T('Избранное'),
    collapsed: Boolean(collapsed),
    items: Array.isArray(items) ? items.flatMap(favourite) : [],
  });
  return { v: 1, groups: listed.slice(0, MAX_FAVOURITE_GROUPS).filter(isRecord).map(group) };
}
