/**
 * The data of the allocation chart: the categories, the assets of one category or, without categories, the largest
 * assets.
 */
import { engine } from '../../../diary/engine';
import type { LiveView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { type Color, GREY, sanitizeColor } from '../../../foundation/pictures/colors';
import { areCategoriesEnabled } from '../../pages/tabs';
import { getDisplayCurrency } from '../../rates/display-currency';
import { sum } from '../../../foundation/lists';

export interface AllocationSegment {
  /**
   * The segment's key: "c:" with a category's name, or "a:" with an asset's id. If the key is missing, the segment
   * can't be clicked.
   */
  key?: string;
  cat?: string;
  id?: string;
  name: string;
  /** The asset's name, shown beside its ticker. */
  sub?: string;
  value: number;
  color: Color;
  /** The fraction of the total. Debts are negative; they appear in the legend only. */
  share: number;
}

export interface AllocationDonutData {
  segments: AllocationSegment[];
  /** The total value in dollars. */
  total: number;
  /** The category whose assets are shown; null if the chart shows the whole portfolio. */
  openCategory: { cat: string; color: Color } | null;
}

/** Colours for assets that have none of their own. */
const FALLBACK_COLORS: readonly Color[] = [
  '#2F80FF',
  '#26A17B',
  '#F7931A',
  '#7B61FF',
  '#E2462B',
  '#00C2FF',
  '#F2C94C',
  '#8FA1C4',
  '#FF6FB5',
  '#3DDC97',
];
const MAX_ASSETS = 6;
/** The smallest value that is shown, in dollars. Anything below it rounds to zero cents. */
const MIN_VALUE = 0.004;

const isShown = ({ value }: { value: number }): boolean => Math.abs(value) > MIN_VALUE;
const getFraction = (value: number, total: number): number => (total > 0 ? value / total : 0);
const compareByValue = (a: { value: number }, b: { value: number }): number => b.value - a.value;

function getLargestAssets(live: LiveView): AllocationDonutData {
  const rows = engine.assetRows(live, getDisplayCurrency()).toSorted((a, b) => b.v - a.v);
  const { total } = engine.allocation(live);
  const toSegment = (name: string, color: Color, value: number): AllocationSegment => ({
    name,
    color,
    value,
    share: getFraction(value, total),
  });
  const createSegment = ({ asset, id, v }: (typeof rows)[number]): AllocationSegment =>
    toSegment(asset.ticker || id, sanitizeColor(asset.color), v);
  const held = rows.filter(({ v }) => v > 0);
  const rest = sum(held.slice(MAX_ASSETS), ({ v }) => v);
  const segments = held.slice(0, MAX_ASSETS).map(createSegment);
  if (rest > 0) segments.push(toSegment(T('Прочее'), GREY, rest));
  return {
    segments: [...segments, ...rows.map(createSegment).filter(({ value }) => value < -MIN_VALUE)],
    total,
    openCategory: null,
  };
}

function getAssetsOfCategory(cat: string, live: LiveView): AllocationDonutData | null {
  const held = (engine.composition(live)[cat] ?? []).filter(({ v }) => Math.abs(v) > MIN_VALUE);
  if (held.length === 0) return null;
  const total = sum(held, ({ v }) => v);
  const segments = held.map(({ id, v }, i): AllocationSegment => {
    const asset = engine.asset(id);
    const name = asset?.ticker || id;
    const sub = asset?.name && asset.name !== name ? { sub: asset.name } : {};
    return {
      key: `a:${id}`,
      id,
      name,
      ...sub,
      value: v,
      color: sanitizeColor(asset?.color, FALLBACK_COLORS[i % FALLBACK_COLORS.length]),
      share: getFraction(v, total),
    };
  });
  return { segments, total, openCategory: { cat, color: sanitizeColor(engine.catColor(cat)) } };
}

function getCategories(live: LiveView): AllocationDonutData {
  const { rows, total } = engine.allocation(live);
  const segments = rows.filter(isShown).map(({ name, value, color, share }): AllocationSegment => ({
    key: `c:${name}`,
    cat: name,
    name: T(name),
    value,
    color: sanitizeColor(color),
    share,
  }));
  return { segments: segments.toSorted(compareByValue), total, openCategory: null };
}

/**
 * Returns the assets of `openCategory`, or all categories if it is null, empty or no longer exists. If the user has
 * turned categories off, the largest assets are returned.
 */
export function buildAllocationDonutData(live: LiveView, openCategory: string | null): AllocationDonutData {
  if (!areCategoriesEnabled()) return getLargestAssets(live);
  return (openCategory === null ? null : getAssetsOfCategory(openCategory, live)) ?? getCategories(live);
}
