/** A share was split ten to one: whoever waits for 650 $ waits for 65 $ now, and a line drawn at 650 lies at 65. */
import { isInOwnUnits } from '../../app/days/split-units';
import { isSound, setDrawings, stored } from '../../charts/drawings/store/store';
import { type Drawing, ends, type Points, pointsOf } from '../../charts/drawings/tools/drawing';
import { recordOf } from '../../charts/model/settings';
import type { Rule } from '../../diary/document/alert-records';
import type { Ms } from '../../diary/types';
import { madeAt } from '../../foundation/helpers';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { unitsSince } from '../../market/archive/units';
import { candles } from '../../market/candles';
import { currentPrice } from '../check/prices';
import { list } from '../rules/list';
import { assetOf, shareOf } from '../rules/subjects';

interface Level {
  id: string;
  setAt?: Ms;
}

/** Since when it is in its units, and how many of today's one of them is. */
interface Units {
  setAt: Ms;
  units: number;
}

/**
 * Null when there was no split since, or it can't be told. An earlier version didn't note when a level was moved: then
 * today's price tells whether that was before the split.
 */
function unitsOf({ id, setAt }: Level, key: string, level: number, price: () => number | null): Units | null {
  const since = setAt ?? madeAt(id);
  const units = unitsSince(candles.splits(key), since);
  if (units === 1) return null;
  if (setAt !== undefined) return { setAt, units };
  const now = price();
  if (!now) return null;
  return isInOwnUnits(level, now, units) ? { setAt: since, units } : { setAt: Date.now(), units: 1 };
}

const inNew = (price: number, units: number): number => Number((price / units).toPrecision(12));

function followRule(rule: Rule): boolean {
  const share = rule.type === 'price' && shareOf(rule);
  const asSet = rule.asSet ?? rule.value;
  const found = share && asSet && unitsOf(rule, `${TRADINGVIEW}:${share}`, asSet, () => currentPrice(assetOf(rule)));
  if (!found) return false;
  const value = inNew(asSet, found.units);
  if (value === rule.value && found.setAt === rule.setAt) return false;
  Object.assign(rule, { setAt: found.setAt, ...(value !== asSet && { value, asSet }) });
  return true;
}

function inNewUnits({ a, b, pts, off }: Points, units: number): Points {
  const moved = (spot: { t: Ms; v: number }) => ({ ...spot, v: inNew(spot.v, units) });
  return pointsOf({
    a: a && moved(a),
    b: b && moved(b),
    pts: pts?.map(moved),
    off: off === undefined ? off : inNew(off, units),
  });
}

function followed(drawing: Drawing, key: string): Drawing {
  const asSet = drawing.asSet ?? pointsOf(drawing);
  const [{ v: level }] = ends({ type: drawing.type, ...asSet });
  const found = unitsOf(drawing, key, level, () => candles.rows(key, '1D').at(-1)?.[4] ?? null);
  if (!found) return drawing;
  const { setAt, units } = found;
  const points = inNewUnits(asSet, units);
  if (ends({ type: drawing.type, ...points })[0].v === ends(drawing)[0].v && setAt === drawing.setAt) return drawing;
  return { ...drawing, ...points, setAt, ...(units !== 1 && { asSet }) };
}

function followDrawings(key: string): boolean {
  const before = stored(key);
  const after = before.map((drawing) => (isSound(drawing) ? followed(drawing, key) : drawing));
  const isChanged = after.some((drawing, i) => drawing !== before[i]);
  if (isChanged) setDrawings(key, after);
  return isChanged;
}

/** Answers whether any has changed. */
export function followSplits(): boolean {
  const split = Object.keys(recordOf('chartDraw')).filter((key) => candles.splits(key).length > 0);
  return [...list().map(followRule), ...split.map(followDrawings)].includes(true);
}
