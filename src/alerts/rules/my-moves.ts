/** One stored rule watches every held asset. It stands for a sharp-move rule per asset and window, made when asked for. */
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

/** Ids that have no Latin letters, or the same ones as another, are told apart by a number. */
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

/** The rules as they are checked. */
export function active(): StoredAlertRule[] {
  return [...rules(), ...expand()];
}

/** The moment of an asset that isn't held stays for a day: it may be held in the portfolio that was open before. */
export function markFired({ id, parent }: StoredAlertRule, t: EpochMilliseconds): void {
  const setting = myMoves();
  if (!parent || !setting) return;
  const current = new Set(expand().map((rule) => rule.id));
  const moments = Object.entries({ ...setting.fired, [id]: t });
  setting.fired = Object.fromEntries(moments.filter(([one, at]) => current.has(one) || !isOlderThan(at, DAY)));
}
