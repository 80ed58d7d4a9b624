/**
 * The alerts' face. The rooms behind it:
 *
 * - `rules`: the list, what each rule is about, and how it reads · `edits`: the one way to change one
 * - `check`: whether a rule holds (`decide.ts` is pure), and the samples and lines that it is measured by
 * - `ticks`: who asks, and when · `firing`: the notification, the history, the bell
 * - `host-job`: what goes on while the app is closed · `sheets`: the board and the forms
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
  activeRules,
  myMoves,
  expand,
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
  stormPreset,
  hasStorm,
  addStorm,
};
const drawings = {
  drawAlertOf,
  addDrawAlert,
  removeDrawAlerts,
  pruneDraw,
  watchDraw,
  lineAt: getLinePricesAt,
  drawForm,
};
const checking = { sample, flush, move, check, evaluate, liqTick, startLiq };
const markets = { mkTick, startMk, mkMarks, mkText, mkEtfMatches, mkForget: lastSeenMarketNews.forget };
const firing = { fire, permission, requestPermission, log, isVol, unread, markRead, clearLog };
const away = { sync, pullNative, heartbeat, watchAvailable, watchOn, setWatch, serverOn, serverRules, syncServer };

export const alerts = { ...reading, ...words, ...changing, ...drawings, ...checking, ...markets, ...firing, ...away };

QZ.alerts = alerts;
QZ.forms = Object.assign(QZ.forms ?? {}, alertForms);
// The host's job holds the session's token, and the server checks the rules of whoever is signed in.
QZ.on('server:account', sync);
QZ.on('portfolio:removed', removePortfolioRules);
