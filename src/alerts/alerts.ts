/**
 * The module of alert rules on `QZ.alerts`. Its folders:
 *
 * - `rules`: the stored rules, what they watch, and their descriptions
 * - `edits`: saving, changing and deleting rules
 * - `check`: whether a rule's condition holds
 * - `ticks`: when rules are checked
 * - `firing`: notifications, the alert history and the bell icon
 * - `host-job`: alerts while the app is closed
 * - `sheets`: the alerts board and the forms of rules
 */
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { move, sample } from './check/price-move';
import { flush } from './check/watched-value-samples';
import {
  addDrawAlert,
  drawAlertOf,
  getLinePricesAt,
  pruneDraw,
  removeDrawAlerts,
  watchDraw,
} from './edits/drawing-alerts';
import {
  updateAlertRulesOfAsset,
  remove,
  saveAlertRule,
  setAlertRuleEnabled,
  removePortfolioValueRules,
} from './edits/save-rules';
import { addStorm, hasStorm, setMyMoves, stormPreset } from './edits/presets';
import { fire } from './firing/fire';
import { clearLog, isVol, log, markRead, unread } from './firing/alert-history';
import { permission, requestPermission } from './firing/notification-permission';
import { lastSeenMarketNews } from './host-job/last-seen';
import { pullNative } from './host-job/import-fired-alerts';
import { serverOn, serverRules } from './host-job/server-rules';
import { setWatch, sync, syncServer } from './host-job/sync-rules';
import { heartbeat, watchAvailable, watchOn } from './host-job/continuous-monitoring';
import { chartOf } from './rules/alert-chart';
import { activeRules, list, rules, listPortfolioValueRules } from './rules/rule-list';
import { active, expand, myMoves } from './rules/held-asset-moves';
import {
  getCollisionFreeRuleAssetId,
  indexList,
  listAssetsOfEnabledRules,
  listWatchedStockTickers,
} from './rules/rule-subject';
import { describe, fmtJump, JUMP_TARGETS, jumpName, typeName, TYPES, windowLabel, WINDOWS } from './rules/rule-texts';
import { alertForms } from './sheets/alerts-sheet';
import { drawForm } from './sheets/drawing-alert-form';
import { check, evaluate } from './ticks/check-all-rules';
import { liqTick, startLiq } from './ticks/liquidation-alerts';
import { mkEtfMatches, mkMarks, mkText, mkTick, startMk } from './ticks/market-news-alerts';

const ruleQueries = {
  ofPortfolio: listPortfolioValueRules,
  list,
  rules,
  /** Returns the enabled rules, without the rule "Sharp moves of my assets". */
  activeRules,
  /** Returns the stored rule "Sharp moves of my assets", or null if there is none. */
  myMoves,
  /**
   * Returns the rules on single held assets that are generated from the rule "Sharp moves of my assets". Empty if that
   * rule is missing or disabled.
   */
  expand,
  /**
   * Returns all rules, including disabled ones. The rule "Sharp moves of my assets" is replaced by the rules that are
   * generated from it.
   */
  active,
  watchedAssets: listAssetsOfEnabledRules,
  watchedShares: listWatchedStockTickers,
  indexList,
  idInOpen: getCollisionFreeRuleAssetId,
  chartOf,
};
const ruleTexts = { TYPES, WINDOWS, JUMP_TARGETS, typeName, describe, windowLabel, jumpName, fmtJump };
const ruleChanges = {
  saveRule: saveAlertRule,
  switchRule: setAlertRuleEnabled,
  remove,
  followAsset: updateAlertRulesOfAsset,
  setMyMoves,
  /** Returns the fields of a ready-made rule on sharp moves of the whole portfolio. Nothing is saved. */
  stormPreset,
  hasStorm,
  addStorm,
};
const drawingAlerts = {
  drawAlertOf,
  addDrawAlert,
  removeDrawAlerts,
  /**
   * Moves alerts to the charts on which their drawings are now, and deletes alerts whose drawing no longer exists.
   * Returns whether any alert was changed; the caller must then save the rules.
   */
  pruneDraw,
  /** Starts polling the prices that alerts on drawings need, and stops polling those that are no longer needed. */
  watchDraw,
  lineAt: getLinePricesAt,
  drawForm,
};
/**
 * `sample` records the values that rules on sharp moves watch, and `flush` stores them. `move` calculates how far such
 * a value has moved. `check` returns the notification that a rule would send now. `evaluate` checks the rules and sends
 * the notifications of those that fire, except for rules on liquidations and market news. `liqTick` does the same for
 * rules on liquidations, and `startLiq` starts the timer that calls it.
 */
const ruleChecks = { sample, flush, move, check, evaluate, liqTick, startLiq };
/**
 * Alerts on Bitcoin's mining difficulty and on the flows of Bitcoin funds: `mkTick` checks them, and `startMk` checks
 * them regularly.
 */
const marketNews = { mkTick, startMk, mkMarks, mkText, mkEtfMatches, mkForget: lastSeenMarketNews.clear };
/**
 * `log` is the alert history. `isVol` tells whether an entry reports a sharp move; the bell icon doesn't count these.
 */
const notifications = { fire, permission, requestPermission, log, isVol, unread, markRead, clearLog };
/**
 * Alerts while the app is closed. `sync` sends the rules to the native host's background job, `pullNative` imports the
 * alerts that the job has sent, and `heartbeat` tells the job that the app is open. The names with `watch` are about
 * continuous monitoring on Android, and those with `server` about the rules that the app's server checks.
 */
const backgroundChecks = {
  sync,
  pullNative,
  heartbeat,
  watchAvailable,
  watchOn,
  setWatch,
  serverOn,
  serverRules,
  syncServer,
};

export const alerts = {
  ...ruleQueries,
  ...ruleTexts,
  ...ruleChanges,
  ...drawingAlerts,
  ...ruleChecks,
  ...marketNews,
  ...notifications,
  ...backgroundChecks,
};

QZ.alerts = alerts;
QZ.forms = Object.assign(QZ.forms ?? {}, alertForms);
// The background job gets the session's token, and the server checks the rules of the signed-in account.
on('server:account', sync);
on('portfolio:removed', removePortfolioValueRules);
