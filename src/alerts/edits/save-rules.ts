/** The one way to save, switch and delete a rule: for the board, every form and the chart. */
import { updateBell } from '../../app/frame/bell';
import { saveImmediately } from '../../app/save';
import type { StoredAlertRule, AlertRuleFields } from '../../diary/document/alert-records';
import { pf } from '../../app/pf';
import { uid } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { crossingMemory } from '../check/crossing-memory';
import { requestPermissionIfNeeded } from '../firing/permission';
import { clearUnusedLastSeen } from '../host-job/last-seen';
import { sync } from '../host-job/sync';
import { list, listPortfolioRules, ruleOf, removeRules } from '../rules/list';
import {
  getRuleAsset,
  isRuleAboutAsset,
  ruleAssetFields,
  getOpenPortfolioId,
  getWatchedShare,
} from '../rules/subjects';
import type { Asset, EpochMilliseconds } from '../../diary/types';

export interface SaveRuleOptions {
  /** The toast once it is on disk: "Оповещение сохранено" unless another is given; null for none. */
  done?: string | null;
  /** A rule that is switched off stays so. */
  keepSwitch?: boolean;
  /** When the form opened, and what it would have saved then. */
  opened?: { at: EpochMilliseconds; fields: AlertRuleFields } | undefined;
}

/** Writes the rules at once and tells the host's job and the boards. Answers whether they are on disk. */
export function saveAndSyncRules(done?: string | null): Promise<boolean> {
  const written = saveImmediately(done ?? undefined);
  clearUnusedLastSeen();
  sync();
  updateBell();
  return written;
}

/** It may fire again today, and what the price did to its drawing while it was off doesn't count. */
function switchOn(rule: StoredAlertRule): void {
  Object.assign(rule, { enabled: true, firedDay: null });
  crossingMemory.sides.delete(rule.id);
}

function write(rule: StoredAlertRule, fields: Partial<StoredAlertRule>): void {
  Object.assign(rule, fields);
  for (const [name, value] of Object.entries(fields)) if (value === undefined) Reflect.deleteProperty(rule, name);
}

/** A rule on the value stays with its portfolio for as long as there is one. */
function portfolioOf(rule: StoredAlertRule): string | undefined {
  if (rule.type !== 'value') return undefined;
  return pf.list().some(({ id }) => id === rule.pf) ? rule.pf : getOpenPortfolioId();
}

/** Only a later split of the share changes it. */
function priceSet(rule: StoredAlertRule): Pick<StoredAlertRule, 'setAt' | 'units' | 'asSet'> {
  const isLevel = rule.type === 'price' || rule.type === 'draw';
  return { setAt: isLevel && getWatchedShare(rule) ? Date.now() : undefined, units: undefined, asSet: undefined };
}

/** It has told the person just what the form still asks for: saved as it was, it mustn't tell it again. */
function firedMeanwhile(stored: StoredAlertRule, fields: AlertRuleFields, { opened }: SaveRuleOptions): boolean {
  if (!opened || (stored.lastFired ?? 0) < opened.at) return false;
  return JSON.stringify({ ...fields, repeat: null }) === JSON.stringify({ ...opened.fields, repeat: null });
}

/**
 * Gives the rule of that id a form's fields, and no others: it may have fired while the form was open. An undefined
 * field is taken away. Without an id, or when the rule was deleted meanwhile, it is appended. It is switched on, written
 * and handed to the host, which is asked for the right to notify.
 */
export function saveRule(
  id: string | null | undefined,
  fields: AlertRuleFields,
  how: SaveRuleOptions = {},
): StoredAlertRule {
  clearUnusedLastSeen();
  const stored = ruleOf(id);
  const toldNow = stored !== null && firedMeanwhile(stored, fields, how);
  const rule = stored ?? { id: id || uid(), ...fields, enabled: true };
  if (!stored) list().push(rule);
  // What it kept of its last asset says nothing of a new one.
  if (rule.asset !== fields.asset) write(rule, ruleAssetFields(null));
  write(rule, fields);
  if (rule.asset) write(rule, ruleAssetFields(getRuleAsset(rule)));
  write(rule, { pf: portfolioOf(rule), ...priceSet(rule) });
  if (toldNow) rule.enabled = rule.repeat !== 'once';
  else if (stored && !how.keepSwitch) switchOn(rule);
  void saveAndSyncRules(how.done === undefined ? T('Оповещение сохранено') : how.done);
  if (rule.enabled) void requestPermissionIfNeeded();
  return rule;
}

export function setRuleEnabled(id: string, on: boolean): void {
  const rule = ruleOf(id);
  if (!rule) return;
  if (on) switchOn(rule);
  else rule.enabled = false;
  void saveAndSyncRules();
}

/** The person has put another instrument under an asset: its rules go along. The caller saves. */
export function updateRulesOfAsset(before: Asset, now: Asset): void {
  for (const rule of list().filter((one) => one.asset === now.id && isRuleAboutAsset(one, before))) {
    write(rule, ruleAssetFields(now));
    write(rule, priceSet(rule));
  }
}

export function removePortfolioRules(id: string): void {
  const gone = listPortfolioRules(id);
  if (gone.length === 0) return;
  removeRules((rule) => gone.includes(rule));
  void saveAndSyncRules();
}

/** `done` is a toast for when that is on disk. */
export function remove(id: string, done?: string): void {
  removeRules((rule) => rule.id === id);
  void saveAndSyncRules(done);
}
