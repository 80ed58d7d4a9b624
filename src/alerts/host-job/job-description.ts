/**
 * Describes the rules, holdings and texts for the native host's background job, which checks the rules while the app is
 * closed.
 */
import { getMidnightPrice } from '../../app/days/day-change';
import { state } from '../../app/state';
import type { AlertType, StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { DayView, LiveView } from '../../diary/types';
import { i18n, T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { getToday } from '../../foundation/time/days';
import { getTickerAt } from '../../market/exchanges/renamed-coins';
import { RUBLE_SERIES_KEY, getWatchedValueSamples } from '../check/watched-value-samples';
import { getWatchedRublesPerDollar } from '../check/watched-value';
import { adjustLiveViewForMissedSplits } from '../check/adjust-for-splits';
import { listRulesIncludingGeneratedOnes } from '../rules/held-asset-moves';
import {
  getUnambiguousRuleAssetId,
  getRuleAssetOrSubstitute,
  findMarketIndexOfRule,
  hasNonDollarQuote,
  isRuleForOtherPortfolio,
  listAssetsOfEnabledRules,
} from '../rules/rule-subject';
import { describeAlertRule, getSharpMoveSubjectName, formatTimeWindow } from '../rules/rule-texts';
import { getDefaultExchangeSymbol } from './default-exchange';
import { getNotificationTemplates, getMonitoringNotificationTexts } from './job-texts';
import { isQuotedOnDefaultExchange } from './job-quotes';
import { canServerCheckAlerts, listServerRules } from './server-rules';
import { isContinuousMonitoringOn } from './continuous-monitoring';

const UNITS = { portfolio: 'usd', fx: 'rub', index: 'pts', asset: 'price' };
/** The id of the only bank for which the background job can fetch the exchangers' ruble rate. */
const DEFAULT_BANK = 42;
const RUBLE_SAMPLES = 400;

/** Which types of rules the background job can check. The job knows neither categories nor drawings. */
const IS_CHECKED_BY_JOB: Readonly<Record<AlertType, boolean>> = {
  price: true,
  assetDay: true,
  value: true,
  pnlDay: true,
  plan: false,
  summary: true,
  jump: true,
  // The job gets the rules of type "jump" that are generated from this one.
  myMoves: false,
  liq: true,
  mkDiff: true,
  mkEtf: true,
  draw: false,
};

/**
 * Whether a rule is enabled and the background job can check it. The job knows only the value of the open portfolio. A
 * rule from a newer version of the app can have a type that isn't in the table. The job gets this rule too, because the
 * native host may know the type.
 */
function canJobCheckRule(rule: StoredAlertRule): boolean {
  return rule.enabled && IS_CHECKED_BY_JOB[rule.type] !== false && !isRuleForOtherPortfolio(rule);
}

/**
 * Replaces the rule's asset id with the one that the job's list of symbols (`syms`) uses. The rule may come from
 * another portfolio, where the same id can stand for a different asset.
 */
function withOpenDiaryAssetId(rule: StoredAlertRule): StoredAlertRule {
  const asset = getUnambiguousRuleAssetId(rule);
  return asset ? { ...rule, asset } : rule;
}

/** Gives a rule on a coin's liquidations the coin's current ticker, because the job doesn't know the earlier ones. */
function withCurrentTicker(rule: StoredAlertRule): StoredAlertRule {
  return rule.type === 'liq' && rule.sym ? { ...rule, sym: getTickerAt(rule.sym) } : rule;
}

function createSharpMoveFields(rule: StoredAlertRule) {
  const asset = getRuleAssetOrSubstitute(rule);
  const tradingViewTicker = asset && engine.isTv(asset) && !hasNonDollarQuote(asset) ? asset.tv : undefined;
  return {
    name: getSharpMoveSubjectName(rule),
    wl: formatTimeWindow(rule.window),
    unit: UNITS[rule.target ?? 'asset'],
    tv: rule.target === 'index' ? findMarketIndexOfRule(rule)?.sym : tradingViewTicker,
    mexc: getDefaultExchangeSymbol(asset) ?? undefined,
  };
}

/**
 * Whether the job can fetch the value that a rule on sharp moves watches. The job fetches prices from the default
 * exchange and, in dollars only, from TradingView. A value that the job can't fetch stays the same for it, so the rule
 * doesn't fire while the app is closed.
 */
export function canJobFetchWatchedValue(rule: StoredAlertRule): boolean {
  if (rule.target === 'fx') {
    const { src: source, bank } = engine.fiatCfg('RUB');
    return source !== 'bestchange' || bank === DEFAULT_BANK;
  }
  if (rule.target === 'portfolio') {
    const units = engine.qtyNow();
    const held = (engine.get()?.assets ?? []).filter(({ id, kind }) => kind === 'market' && (units[id] ?? 0) > 0);
    // Who holds nothing but cash yet will probably buy coins, which the job can check.
    return held.length === 0 || held.some((asset) => getDefaultExchangeSymbol(asset) !== null);
  }
  const { tv: tradingViewTicker, mexc: symbol } = createSharpMoveFields(rule);
  return Boolean(tradingViewTicker ?? symbol);
}

function getRubleRateSource(): string {
  const source = engine.fxSrc('RUB');
  return source === 'bestchange' && engine.fiatCfg('RUB').bank !== DEFAULT_BANK ? 'manual' : source;
}

function listRubleRates(): number[][] {
  const samples = getWatchedValueSamples(RUBLE_SERIES_KEY, getWatchedRublesPerDollar()?.source ?? '');
  return samples.slice(-RUBLE_SAMPLES).map(([start, , , last]) => [start, last]);
}

/**
 * Splits the portfolio into holdings that the job can price and the dollar value of all others (`cash`), which the job
 * treats as constant. `adj` is the difference between the portfolio's value in the app and the sum of its assets.
 */
function createPortfolioFields({ a, usd, assetSum = usd }: LiveView) {
  const holdings: { id: string; ticker: string; sym: string; q: number }[] = [];
  let cash = 0;
  for (const [id, { q, v }] of Object.entries(a)) {
    const asset = engine.asset(id);
    const sym = asset?.kind === 'market' ? getDefaultExchangeSymbol(asset) : null;
    if (asset && sym && isQuotedOnDefaultExchange(id, sym)) holdings.push({ id, ticker: asset.ticker, sym, q });
    else cash += v;
  }
  return { holdings, cash, adj: usd - assetSum };
}

/**
 * The price from which an asset's change of the day is calculated: the last daily close, or the market's price at
 * midnight if the asset wasn't held then.
 */
function getPreviousClose(id: string, lastClosedDay: DayView | null): number | null {
  const closedHolding = lastClosedDay?.a?.[id];
  if (closedHolding) return closedHolding.p;
  const asset = engine.asset(id);
  const market = asset && engine.mk(asset);
  return market ? getMidnightPrice(market) : null;
}

/**
 * The portfolio's value that the job uses as yesterday's close. It is corrected for deposits and withdrawals of today,
 * so that the job finds the same change of the day as the app. Null when the portfolio is empty.
 */
function calculateValueAtDayStart({ usd, ret }: LiveView): number | null {
  return usd > 0 ? usd / (1 + ret) : null;
}

function listSymbolsByAsset() {
  const assets = [...(engine.get()?.assets ?? []), ...listAssetsOfEnabledRules()];
  const polled = assets.flatMap((asset) => {
    const sym = asset.kind === 'market' && getDefaultExchangeSymbol(asset);
    return sym ? [[asset.id, { sym, ticker: asset.ticker }] as const] : [];
  });
  return Object.fromEntries(polled);
}

export function createBackgroundJobDescription() {
  const rules = listRulesIncludingGeneratedOnes();
  const live = adjustLiveViewForMissedSplits(engine.liveView(state.prices, getToday()));
  const { holdings, cash, adj } = createPortfolioFields(live);
  const lastClosedDay = engine.lastClosed();
  const closes = holdings.map(({ id, sym }) => [sym, getPreviousClose(id, lastClosedDay)]).filter(([, close]) => close);
  return {
    v: 2,
    lang: i18n.lang,
    alerts: rules.filter(canJobCheckRule).map(withOpenDiaryAssetId).map(withCurrentTicker),
    jump: Object.fromEntries(
      rules.filter(({ type }) => type === 'jump').map((rule) => [rule.id, createSharpMoveFields(rule)]),
    ),
    fxMode: getRubleRateSource(),
    fxMin: engine.get()?.settings.fxBestMin ?? 5000,
    fxNow: engine.fxNow(),
    fxHist: listRubleRates(),
    holdings,
    syms: listSymbolsByAsset(),
    cash,
    adj,
    channel: T('Оповещения'),
    channelMoves: T('Резкие движения рынка'),
    channelUpdates: T('Обновления приложения'),
    prevUsd: calculateValueAtDayStart(live),
    prevD: lastClosedDay?.d ?? null,
    prevPrices: Object.fromEntries(closes),
    strings: getNotificationTemplates(),
    channelLiq: T('Ликвидации'),
    desc: Object.fromEntries(rules.map((rule) => [rule.id, describeAlertRule(rule)])),
    watch: isContinuousMonitoringOn(),
    streamBases: QZ.server?.tryBases() ?? [],
    token: (canServerCheckAlerts() && QZ.server?.account()?.token) || null,
    serverRules: listServerRules().map(({ id }) => id),
    watchStrings: getMonitoringNotificationTexts(),
  };
}
