/**
 * The rule "Sharp moves of my assets" is stored once. From it one rule is generated for each held asset and window
 * whenever rules are checked.
 */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { hashText } from './hash';
import { list, rules } from './list';

const SPANS = [
  { mark: 'h', window: 60, threshold: 'h1' },
  { mark: 'd', window: 1440, threshold: 'h24' },
] as const;

/** Returns the stored rule on all held assets, or null. */
export function myMoves(): StoredAlertRule | null {
  return list().find(({ type }) => type === 'myMoves') ?? null;
}

function heldMarketAssets(): string[] {
  const held = engine.qtyNow();
  return Object.keys(held).filter((id) => {
    const asset = Number(held[id]) > 0 ? engine.asset(id) : null;
    return asset?.kind === 'market' && !asset.archived && !engine.isStable(asset);
  });
}

/**
 * Creates a part of a rule's id from the id of its asset. A number is added when nothing is left of the asset's id, or
 * when another asset has the same letters.
 */
function shortName(assetId: string, taken: Set<string>): string {
  const letters = assetId.replace(/[^A-Za-z\d]/g, '').slice(0, 12);
  const name = letters && !taken.has(letters) ? letters : letters + hashText(assetId).toString(36);
  taken.add(name);
  return name;
}

export function expand(): StoredAlertRule[] {
  const setting = myMoves();
  if (!setting?.enabled) return [];
  const { id: parent, dir = 'any', fired } = setting;
  const derived: StoredAlertRule[] = [];
  const taken = new Set<string>();
  for (const asset of heldMarketAssets()) {
    const name = shortName(asset, taken);
    for (const { mark, window, threshold } of SPANS) {
      const [id, value = 0] = [`${parent}_${name}_${mark}`, setting[threshold]];
      if (!(value > 0)) continue;
      const lastFired = fired?.[id] ?? 0;
      derived.push({
        id,
        type: 'jump',
        target: 'asset',
        asset,
        window,
        value,
        dir,
        repeat: 'each',
        enabled: true,
        parent,
        lastFired,
      });
    }
  }
  return derived;
}

/** All rules that are checked, stored and generated ones. */
export function active(): StoredAlertRule[] {
  return [...rules(), ...expand()];
}

/**
 * Stores when a generated rule has fired. Times of assets that aren't held are kept for a day, because the user may
 * switch back to the portfolio that holds them.
 */
export function markFired({ id, parent }: StoredAlertRule, t: EpochMilliseconds): void {
  const setting = myMoves();
  if (!parent || !setting) return;
  const current = new Set(expand().map((rule) => rule.id));
  const moments = Object.entries({ ...setting.fired, [id]: t });
  setting.fired = Object.fromEntries(moments.filter(([one, at]) => current.has(one) || !isOlderThan(at, DAY)));
}
