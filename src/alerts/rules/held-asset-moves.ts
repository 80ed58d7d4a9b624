/**
 * The rule "Sharp moves of my assets" is stored once. Whenever rules are checked, the app generates rules on the single
 * held assets from it: on moves within an hour and within 24 hours.
 */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { hasMarketDependentPrice } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { hashText } from './hash';
import { listAllAlertRules, listIndividualAlertRules } from './rule-list';

const MOVE_WINDOWS = [
  { mark: 'h', window: 60, threshold: 'h1' },
  { mark: 'd', window: 1440, threshold: 'h24' },
] as const;

/** Returns the stored rule "Sharp moves of my assets", or null if there is none. */
export function findHeldAssetPriceAlert(): StoredAlertRule | null {
  return listAllAlertRules().find(({ type }) => type === 'myMoves') ?? null;
}

function listHeldMarketAssetIds(): string[] {
  const held = engine.qtyNow();
  return Object.keys(held).filter((id) => {
    const asset = Number(held[id]) > 0 ? engine.asset(id) : null;
    return asset !== null && !asset.archived && hasMarketDependentPrice(asset);
  });
}

/**
 * Creates the part of a rule's id that stands for its asset: the letters and digits of the asset's id. If there are
 * none, or if another asset has the same ones, a hash of the asset's id is added.
 */
function createAssetKey(assetId: string, usedKeys: Set<string>): string {
  const alphanumericId = assetId.replace(/[^A-Za-z\d]/g, '').slice(0, 12);
  const assetKey =
    alphanumericId && !usedKeys.has(alphanumericId) ? alphanumericId : alphanumericId + hashText(assetId).toString(36);
  usedKeys.add(assetKey);
  return assetKey;
}

/**
 * Generates the rules on sharp moves of the held assets, except stablecoins. The list is empty if the stored rule
 * "Sharp moves of my assets" is missing or disabled.
 */
export function generateAlertRulesOfHeldAssets(): StoredAlertRule[] {
  const parentRule = findHeldAssetPriceAlert();
  if (!parentRule?.enabled) return [];
  const { id: parent, dir = 'any', fired } = parentRule;
  const generatedRules: StoredAlertRule[] = [];
  const usedKeys = new Set<string>();
  for (const assetId of listHeldMarketAssetIds()) {
    const assetKey = createAssetKey(assetId, usedKeys);
    for (const { mark: idSuffix, window, threshold } of MOVE_WINDOWS) {
      const [id, value = 0] = [`${parent}_${assetKey}_${idSuffix}`, parentRule[threshold]];
      if (!(value > 0)) continue;
      const lastFired = fired?.[id] ?? 0;
      generatedRules.push({
        id,
        type: 'jump',
        target: 'asset',
        asset: assetId,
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
  return generatedRules;
}

/**
 * Forgets when the rules with this threshold have fired. A new threshold doesn't wait for the end of the cooldown that
 * the previous one has begun.
 */
export function forgetHeldAssetFirings(parentRule: StoredAlertRule, changed: 'h1' | 'h24'): void {
  const idSuffix = MOVE_WINDOWS.find(({ threshold }) => threshold === changed)?.mark;
  const firedTimes = Object.entries(parentRule.fired ?? {});
  parentRule.fired = Object.fromEntries(firedTimes.filter(([id]) => !id.endsWith(`_${idSuffix}`)));
}

/**
 * Returns the stored rules, including disabled ones. The rule on all held assets is replaced by the rules that are
 * generated from it.
 */
export function listRulesIncludingGeneratedOnes(): StoredAlertRule[] {
  return [...listIndividualAlertRules(), ...generateAlertRulesOfHeldAssets()];
}

/**
 * Stores when the rule of a held asset has fired. Times of assets that aren't held are kept for a day, because the user
 * may switch back to the portfolio that holds them.
 */
export function markHeldAssetAlertFired({ id, parent }: StoredAlertRule, firedAt: EpochMilliseconds): void {
  const parentRule = findHeldAssetPriceAlert();
  if (!parent || !parentRule) return;
  const current = new Set(generateAlertRulesOfHeldAssets().map((rule) => rule.id));
  const firedTimes = Object.entries({ ...parentRule.fired, [id]: firedAt });
  parentRule.fired = Object.fromEntries(firedTimes.filter(([one, at]) => current.has(one) || !isOlderThan(at, DAY)));
}
