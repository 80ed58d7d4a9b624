/** The rules that the app server can check while the phone sleeps: on the price of a coin and on its sharp moves. */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { QZ } from '../../foundation/qz';
import { listRulesIncludingGeneratedOnes } from '../rules/held-asset-moves';
import { getRuleAssetOrSubstitute, getRuleWindowMinutes } from '../rules/rule-subject';
import { isTradingPairSymbol, getDefaultExchangeSymbol } from './default-exchange';

type ServerRule = { id: string; sym: string; value: number; repeat: 'once' | 'each' | 'day' } & (
  | { type: 'price'; cond: 'above' | 'below' }
  | { type: 'jump'; window: number; dir: string }
);

const MAX_SERVER_RULES = 120;
/** The delay before changed rules are uploaded, so that several changes are sent in one request. */
const UPLOAD_DELAY = 2500;

let timer: ReturnType<typeof setTimeout> | undefined;
/**
 * The account and the rules of the last upload that the server accepted, as text. The same rules aren't uploaded again.
 */
let acceptedRules = '';
let lastUpload: Promise<boolean> = Promise.resolve(false);

function isSignedIn(): boolean {
  return Boolean(QZ.server?.signedIn());
}

/**
 * Whether the user is signed in and the server can check alert rules. False until the server has reported its features.
 */
export function canServerCheckAlerts(): boolean {
  return isSignedIn() && Boolean(QZ.server?.featuresNow()?.alerts);
}

function toServerRules(rule: StoredAlertRule): ServerRule[] {
  const { id, type, value = 0, dir = 'any' } = rule;
  const asset = rule.enabled && id && value > 0 ? getRuleAssetOrSubstitute(rule) : null;
  const sym = asset?.kind === 'market' ? getDefaultExchangeSymbol(asset) : null;
  if (!sym || sym.length < 2 || sym.length > 25 || !isTradingPairSymbol(sym)) return [];
  const repeat = rule.repeat === 'once' || rule.repeat === 'each' ? rule.repeat : 'day';
  if (type === 'price') return [{ id, type, sym, cond: rule.cond === 'below' ? 'below' : 'above', value, repeat }];
  return type === 'jump' ? [{ id, type, sym, window: getRuleWindowMinutes(rule), value, dir, repeat }] : [];
}

/**
 * Returns the enabled rules that the server can check, in the form in which they are uploaded. Rules beyond
 * `MAX_SERVER_RULES` are left out.
 */
export function listServerRules(): ServerRule[] {
  return listRulesIncludingGeneratedOnes().flatMap(toServerRules).slice(0, MAX_SERVER_RULES);
}

/** Uploads the rules if the server can check them and doesn't have them yet. Returns whether they were uploaded. */
async function uploadRules(): Promise<boolean> {
  const { server } = QZ;
  if (!server || !isSignedIn() || !(await server.features()).alerts) return false;
  const rules = listServerRules();
  const signature = `${server.user()?.id}:${JSON.stringify(rules)}`;
  if (signature === acceptedRules) return false;
  // If the response is lost, it isn't known which rules the server has.
  acceptedRules = '';
  await server.setAlertRules(rules);
  acceptedRules = signature;
  return true;
}

/**
 * Uploads the rules after a short delay. An upload begins only after the previous one has ended, so that the server
 * ends up with the latest rules. After a failure the next change or the next start tries again.
 */
export function scheduleRulesUpload(onAccepted: () => void): void {
  clearTimeout(timer);
  timer = setTimeout(async () => {
    lastUpload = lastUpload.then(uploadRules).catch(() => false);
    if (await lastUpload) onAccepted();
  }, UPLOAD_DELAY);
}
