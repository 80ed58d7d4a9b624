/** The rule that is being edited in the rule form, its validation, and its conversion to the fields that are stored. */
import type { StoredAlertRule, AlertRuleFields, AlertType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { listMarketIndices } from '../rules/rule-subject';
import { DEFAULT_SUMMARY_TIME } from '../rules/rule-texts';

const NEW_RULE_WINDOW = 60;

function hasAssetField({ type, target }: StoredAlertRule): boolean {
  return type === 'price' || type === 'assetDay' || (type === 'jump' && target === 'asset');
}

/** Whether the rule compares an asset's price or the portfolio's value with a bound. */
export function isThresholdRule({ type }: StoredAlertRule): boolean {
  return type === 'price' || type === 'value';
}

/**
 * Returns the assets that the form offers for this type of rule. Stablecoins aren't offered for rules on sharp moves.
 */
export function listAssetsForRuleType(type: AlertType): Asset[] {
  return engine
    .activeAssets()
    .filter((asset) => asset.kind === 'market' && (type !== 'jump' || !engine.isStable(asset)));
}

function fillInMissingFields(draft: StoredAlertRule): StoredAlertRule {
  draft.asset ||= listAssetsForRuleType(draft.type)[0]?.id;
  if (draft.type !== 'jump') return draft;
  draft.target ??= 'portfolio';
  draft.window ||= NEW_RULE_WINDOW;
  draft.quote ||= listMarketIndices()[0]?.sym;
  if (draft.repeat !== 'once') draft.repeat = 'each';
  return draft;
}

export function createRuleDraft(stored: StoredAlertRule | null): StoredAlertRule {
  const defaults = {
    id: '',
    type: 'price',
    cond: 'below',
    dir: 'any',
    repeat: 'once',
    enabled: true,
    time: DEFAULT_SUMMARY_TIME,
  } as const;
  const draft = fillInMissingFields({ ...defaults, ...stored });
  // In this form, only rules on sharp moves can fire more than once a day.
  if (draft.type !== 'jump' && draft.repeat === 'each') draft.repeat = 'daily';
  return draft;
}

/** Clears the selected asset if it is a stablecoin, because stablecoins aren't offered for rules on sharp moves. */
function clearStablecoin(draft: StoredAlertRule): void {
  if (draft.type === 'jump' && engine.isStable(engine.asset(draft.asset))) draft.asset = undefined;
}

export function changeAlertTypeOfDraft(draft: StoredAlertRule, type: AlertType): void {
  draft.type = type;
  if (type !== 'jump' && draft.repeat === 'each') draft.repeat = 'once';
  clearStablecoin(draft);
  fillInMissingFields(draft);
}

/** Returns the first problem that prevents saving the rule; null if it can be saved. */
export function findDraftError(draft: StoredAlertRule): { field: string; text: string } | null {
  const { type, target, asset, quote, cond, value = NaN } = draft;
  if (hasAssetField(draft) && !asset) return { field: 'asset', text: T('Выберите актив') };
  if (type === 'jump' && target === 'index' && !quote) return { field: 'quote', text: T('Выберите индекс') };
  const valid = type === 'summary' || (value > 0 && Number.isFinite(value));
  if (!valid) return { field: 'value', text: T('Укажите значение') };
  return cond ? null : { field: 'cond', text: T('Выберите условие') };
}

/**
 * Returns the fields to store. A field that is undefined here, such as the asset of a rule on the whole portfolio, is
 * removed from the stored rule.
 */
export function getRuleFieldsToStore(draft: StoredAlertRule): AlertRuleFields {
  const { type, repeat, cond, dir, value, time, asset, target, window, quote } = draft;
  const jump = type === 'jump';
  return {
    type,
    repeat,
    cond,
    dir,
    time: time || DEFAULT_SUMMARY_TIME,
    value: type === 'summary' ? undefined : value,
    asset: hasAssetField(draft) ? asset : undefined,
    target: jump ? target : undefined,
    window: jump ? window : undefined,
    quote: jump && target === 'index' ? quote : undefined,
  };
}
