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
import { QZ } from '../foundation/qz';
import { move, sample } from './check/move';
import { flush } from './check/samples';
import {
  addDrawAlert,
  drawAlertOf,
  getLinePricesAt,
  pruneDraw,
  removeDrawAlerts,
  watchDraw,
} from './edits/drawing-alerts';
import { updateRulesOfAsset, remove, saveRule, setRuleEnabled, removePortfolioRules } from './edits/save-rules';
import { addStorm, hasStorm, setMyMoves, stormPreset } from './edits/presets';
import { fire } from './firing/fire';
import { clearLog, isVol, log, markRead, unread } from './firing/history';
import { permission, requestPermission } from './firing/permission';
import { lastSeenMarketNews } from './host-job/last-seen';
import { pullNative } from './host-job/import-fired-alerts';
import { serverOn, serverRules } from './host-job/server-rules';
import { setWatch, sync, syncServer } from './host-job/sync';
import { heartbeat, watchAvailable, watchOn } from './host-job/watch';
import { chartOf } from './rules/chart-of';
import { activeRules, list, rules, listPortfolioRules } from './rules/list';
import { active, expand, myMoves } from './rules/my-moves';
import { getRuleAssetIdInOpenDiary, indexList, listWatchedAssets, listWatchedShares } from './rules/subjects';
import { describe, fmtJump, JUMP_TARGETS, jumpName, typeName, TYPES, windowLabel, WINDOWS } from './rules/texts';
import { alertForms } from './sheets/alerts-sheet';
import { drawForm } from './sheets/draw-form';
import { check, evaluate } from './ticks/evaluate';
import { liqTick, startLiq } from './ticks/liquidations';
import { mkEtfMatches, mkMarks, mkText, mkTick, startMk } from './ticks/markets';

const reading = {
  ofPortfolio: listPortfolioRules,
  list,
  rules,
  /** The enabled rules that the lists show. */
  activeRules,
  /** The rule "Sharp moves of my assets", which watches every held asset; null when there is none. */
  myMoves,
  /** Returns the rules that the "my assets" rule stands for: one for each held asset and window. */
  expand,
  /** All rules as they are checked, with the generated ones of the "my assets" rule. */
  active,
  watchedAssets: listWatchedAssets,
  watchedShares: listWatchedShares,
  indexList,
  idInOpen: getRuleAssetIdInOpenDiary,
  chartOf,
};
const words = { TYPES, WINDOWS, JUMP_TARGETS, typeName, describe, windowLabel, jumpName, fmtJump };
const changing = {
  saveRule,
  switchRule: setRuleEnabled,
  remove,
  followAsset: updateRulesOfAsset,
  setMyMoves,
  /** Returns the fields of a rule on sharp moves of the whole portfolio. */
  stormPreset,
  hasStorm,
  addStorm,
};
const drawings = {
  drawAlertOf,
  addDrawAlert,
  removeDrawAlerts,
  /** Moves a drawing's alert to the chart on which the drawing is now, or deletes it with its drawing. */
  pruneDraw,
  /** Polls the markets on whose charts drawings have alerts. */
  watchDraw,
  lineAt: getLinePricesAt,
  drawForm,
};
/**
 * `sample` records the values that rules on sharp moves watch, and `flush` stores them. `move` calculates how far such
 * a value has moved. `check` returns the notification that a rule would send now, and `evaluate` checks all rules.
 * `liqTick` checks the alerts on liquidations.
 */
const checking = { sample, flush, move, check, evaluate, liqTick, startLiq };
/**
 * Alerts on Bitcoin's mining difficulty and on the flows of Bitcoin funds: `mkTick` checks them, and `startMk` checks
 * them regularly.
 */
const markets = { mkTick, startMk, mkMarks, mkText, mkEtfMatches, mkForget: lastSeenMarketNews.forget };
/**
 * `log` is the alert history. `isVol` tells whether an entry reports a sharp move; the bell icon doesn't count these.
 */
const firing = { fire, permission, requestPermission, log, isVol, unread, markRead, clearLog };
/**
 * Alerts while the app is closed. `sync` sends the rules to the native host's background job, `pullNative` imports the
 * alerts that the job has sent, and `heartbeat` tells the job that the app is open. The names with `watch` are about
 * continuous monitoring on Android.
 */
const away = { sync, pullNative, heartbeat, watchAvailable, watchOn, setWatch, serverOn, serverRules, syncServer };

export const alerts = { ...reading, ...words, ...changing, ...drawings, ...checking, ...markets, ...firing, ...away };

QZ.alerts = alerts;
QZ.forms = Object.assign(QZ.forms ?? {}, alertForms);
// The background job gets the session's token, and the server checks the rules of the signed-in account.
QZ.on('server:account', sync);
QZ.on('portfolio:removed', removePortfolioRules);
