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
import { getPriceMove, recordValuesWatchedByAlerts } from './check/price-move';
import { saveWatchedValueSamples } from './check/watched-value-samples';
import {
  addDrawingAlertRule,
  findDrawingAlert,
  getLinePricesAt,
  repairDrawingAlerts,
  removeDrawingAlerts,
  pollPricesForDrawingAlerts,
} from './edits/drawing-alerts';
import {
  updateAlertRulesOfAsset,
  deleteAlertRule,
  saveAlertRule,
  setAlertRuleEnabled,
  removePortfolioValueRules,
} from './edits/save-rules';
import {
  addSharpPortfolioMoveAlert,
  hasSharpPortfolioMoveAlert,
  updateHeldAssetPriceAlert,
  createSharpPortfolioMoveAlert,
} from './edits/presets';
import { fireAlert } from './firing/fire';
import {
  clearAlertHistory,
  isSharpMoveAlert,
  getAlertHistory,
  markAlertsAsRead,
  countUnreadAlerts,
} from './firing/alert-history';
import { getNotificationPermission, requestNotificationPermission } from './firing/notification-permission';
import { lastSeenMarketNews } from './host-job/last-seen';
import { importBackgroundAlerts } from './host-job/import-fired-alerts';
import { canServerCheckAlerts, listServerRules } from './host-job/server-rules';
import { setContinuousMonitoring, syncAlertRules, scheduleServerRulesUpload } from './host-job/sync-rules';
import {
  writeHeartbeat,
  isContinuousMonitoringAvailable,
  isContinuousMonitoringOn,
} from './host-job/continuous-monitoring';
import { findAlertChart } from './rules/alert-chart';
import {
  listEnabledIndividualAlertRules,
  listAllAlertRules,
  listIndividualAlertRules,
  listPortfolioValueRules,
} from './rules/rule-list';
import {
  listRulesIncludingGeneratedOnes,
  generateAlertRulesOfHeldAssets,
  findHeldAssetPriceAlert,
} from './rules/held-asset-moves';
import {
  getUnambiguousRuleAssetId,
  listMarketIndices,
  listAssetsOfEnabledRules,
  listWatchedStockTickers,
} from './rules/rule-subject';
import {
  describeAlertRule,
  formatSharpMoveValue,
  listSharpMoveTargets,
  getSharpMoveSubjectName,
  getAlertTypeName,
  SELECTABLE_ALERT_TYPES,
  formatTimeWindow,
  SHARP_MOVE_WINDOWS,
} from './rules/rule-texts';
import { alertForms } from './sheets/alerts-sheet';
import { openDrawingAlertForm } from './sheets/drawing-alert-form';
import { previewAlertNotification, checkAlertRules } from './ticks/check-all-rules';
import { checkLiquidationAlerts, startLiquidationAlertChecks } from './ticks/liquidation-alerts';
import {
  shouldReportFundFlow,
  getLatestMarketNews,
  createMarketNewsText,
  checkMarketNewsAlerts,
  startMarketNewsAlertChecks,
} from './ticks/market-news-alerts';

const ruleQueries = {
  ofPortfolio: listPortfolioValueRules,
  list: listAllAlertRules,
  rules: listIndividualAlertRules,
  /** Returns the enabled rules, without the rule "Sharp moves of my assets". */
  activeRules: listEnabledIndividualAlertRules,
  /** Returns the stored rule "Sharp moves of my assets", or null if there is none. */
  myMoves: findHeldAssetPriceAlert,
  /**
   * Returns the rules on single held assets that are generated from the rule "Sharp moves of my assets". Empty if that
   * rule is missing or disabled.
   */
  expand: generateAlertRulesOfHeldAssets,
  /**
   * Returns all rules, including disabled ones. The rule "Sharp moves of my assets" is replaced by the rules that are
   * generated from it.
   */
  active: listRulesIncludingGeneratedOnes,
  watchedAssets: listAssetsOfEnabledRules,
  watchedShares: listWatchedStockTickers,
  indexList: listMarketIndices,
  idInOpen: getUnambiguousRuleAssetId,
  chartOf: findAlertChart,
};
const ruleTexts = {
  TYPES: SELECTABLE_ALERT_TYPES,
  WINDOWS: SHARP_MOVE_WINDOWS,
  JUMP_TARGETS: listSharpMoveTargets,
  typeName: getAlertTypeName,
  describe: describeAlertRule,
  windowLabel: formatTimeWindow,
  jumpName: getSharpMoveSubjectName,
  fmtJump: formatSharpMoveValue,
};
const ruleChanges = {
  saveRule: saveAlertRule,
  switchRule: setAlertRuleEnabled,
  remove: deleteAlertRule,
  followAsset: updateAlertRulesOfAsset,
  setMyMoves: updateHeldAssetPriceAlert,
  /** Returns the fields of a ready-made rule on sharp moves of the whole portfolio. Nothing is saved. */
  stormPreset: createSharpPortfolioMoveAlert,
  hasStorm: hasSharpPortfolioMoveAlert,
  addStorm: addSharpPortfolioMoveAlert,
};
const drawingAlerts = {
  drawAlertOf: findDrawingAlert,
  addDrawAlert: addDrawingAlertRule,
  removeDrawAlerts: removeDrawingAlerts,
  /**
   * Moves alerts to the charts on which their drawings are now, and deletes alerts whose drawing no longer exists.
   * Returns whether any alert was changed; the caller must then save the rules.
   */
  pruneDraw: repairDrawingAlerts,
  /** Starts polling the prices that alerts on drawings need, and stops polling those that are no longer needed. */
  watchDraw: pollPricesForDrawingAlerts,
  lineAt: getLinePricesAt,
  drawForm: openDrawingAlertForm,
};
/**
 * `sample` records the values that rules on sharp moves watch, and `flush` stores them. `move` calculates how far such
 * a value has moved. `check` returns the notification that a rule would send now. `evaluate` checks the rules and sends
 * the notifications of those that fire, except for rules on liquidations and market news. `liqTick` does the same for
 * rules on liquidations, and `startLiq` starts the timer that calls it.
 */
const ruleChecks = {
  sample: recordValuesWatchedByAlerts,
  flush: saveWatchedValueSamples,
  move: getPriceMove,
  check: previewAlertNotification,
  evaluate: checkAlertRules,
  liqTick: checkLiquidationAlerts,
  startLiq: startLiquidationAlertChecks,
};
/**
 * Alerts on Bitcoin's mining difficulty and on the flows of Bitcoin funds: `mkTick` checks them, and `startMk` checks
 * them regularly.
 */
const marketNews = {
  mkTick: checkMarketNewsAlerts,
  startMk: startMarketNewsAlertChecks,
  mkMarks: getLatestMarketNews,
  mkText: createMarketNewsText,
  mkEtfMatches: shouldReportFundFlow,
  mkForget: lastSeenMarketNews.clear,
};
/**
 * `log` is the alert history. `isVol` tells whether an entry reports a sharp move; the bell icon doesn't count these.
 */
const notifications = {
  fire: fireAlert,
  permission: getNotificationPermission,
  requestPermission: requestNotificationPermission,
  log: getAlertHistory,
  isVol: isSharpMoveAlert,
  unread: countUnreadAlerts,
  markRead: markAlertsAsRead,
  clearLog: clearAlertHistory,
};
/**
 * Alerts while the app is closed. `sync` sends the rules to the native host's background job, `pullNative` imports the
 * alerts that the job has sent, and `heartbeat` tells the job that the app is open. The names with `watch` are about
 * continuous monitoring on Android, and those with `server` about the rules that the app's server checks.
 */
const backgroundChecks = {
  sync: syncAlertRules,
  pullNative: importBackgroundAlerts,
  heartbeat: writeHeartbeat,
  watchAvailable: isContinuousMonitoringAvailable,
  watchOn: isContinuousMonitoringOn,
  setWatch: setContinuousMonitoring,
  serverOn: canServerCheckAlerts,
  serverRules: listServerRules,
  syncServer: scheduleServerRulesUpload,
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
on('server:account', syncAlertRules);
on('portfolio:removed', removePortfolioValueRules);
