/**
 * The settings of the rebalancing bot. They are first created from the open portfolio, and then stored in the diary's
 * settings.
 */
import { hasMarketDependentPrice } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import { clamp, round } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { sum } from '../../foundation/lists';
import { addDays, isCalendarDay, getToday } from '../../foundation/time/days';
import { isRecord, arrayOrEmpty, recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { parseNonNegativeNumberOrNaN, parseNonNegativeNumberOr, parseChoice } from '../bot-forms/parse-settings';
import { filterCategoriesWithTargetAndAssets } from './simulate';
import { parseRebalanceTimeframe } from './timeframes';
import type { RebalanceCategory, RebalanceSettings, WeightedAsset } from './types';

type TargetPlan = Pick<RebalanceSettings, 'cats' | 'fund'>;

export const SETTING_LIMITS = { threshold: [0.1, 500], capital: [10, 1e9], fee: [0, 5] } as const;
export const DEFAULT_THRESHOLD = { pp: 5, rel: 20 } as const;

export const getPairTicker = (sym: string): string => sym.replace(/USDT$/, '');
export const createWeightedAsset = (ticker: string, w: number): WeightedAsset => ({ sym: `${ticker}USDT`, ticker, w });

/**
 * Returns the coins that a category holds, with their weights in percent. Stablecoins and coins whose prices the server
 * doesn't store are left out.
 */
function getHeldAssets(category: string): WeightedAsset[] {
  const heldAssets = Object.entries(engine.allocNow()[category]?.a ?? {}).flatMap(([id, units]) => {
    const asset = engine.asset(id);
    if (!asset?.sym || !hasMarketDependentPrice(asset) || !(units > 0)) return [];
    if (![DEFAULT_EXCHANGE, AVERAGE_EXCHANGE].includes(asset.source || DEFAULT_EXCHANGE)) return [];
    return { sym: asset.sym, ticker: asset.ticker, w: Math.max(0.0001, units * (engine.lastPrice(id) ?? 0)) };
  });
  const total = sum(heldAssets, ({ w }) => w);
  return heldAssets.map((entry) => ({ ...entry, w: round((entry.w / total) * 100, 1) }));
}

function createExampleCategories(): RebalanceCategory[] {
  return [
    { name: T('Биткоин'), target: 0.5, assets: [createWeightedAsset('BTC', 100)] },
    { name: T('Эфир'), target: 0.2, assets: [createWeightedAsset('ETH', 100)] },
    { name: T('Альткоины'), target: 0.15, assets: [createWeightedAsset('SOL', 50), createWeightedAsset('XRP', 50)] },
  ];
}

/**
 * Returns categories with their targets from the open portfolio, or an example if the portfolio has nothing to
 * rebalance.
 */
export function createTargetsFromPortfolio(): TargetPlan {
  const categories = engine.get()?.categories ?? [];
  const funds = categories.filter(({ name, fund }) => fund || name === engine.fundName());
  const fund = funds.at(-1);
  const name = fund?.name ?? T('Валютный фонд');
  const cats = categories
    .filter((category) => !funds.includes(category))
    .map(({ name, plan }) => ({ name, target: plan || 0, assets: getHeldAssets(name) }))
    .filter(({ target, assets }) => target !== 0 || assets.length > 0);
  if (filterCategoriesWithTargetAndAssets(cats).length === 0)
    return { cats: createExampleCategories(), fund: { name, target: 0.15 } };
  return { cats, fund: { name, target: fund ? fund.plan || 0 : getRemainingShare(cats) } };
}

const getRemainingShare = (cats: readonly RebalanceCategory[]): number =>
  Math.max(0, 1 - sum(cats, ({ target }) => target));
const filterRecords = (stored: unknown): Record<string, unknown>[] => arrayOrEmpty(stored).filter(isRecord);

function parsePlan(stored: Record<string, unknown>): TargetPlan {
  const cats = filterRecords(stored['cats'])
    .filter(({ name }) => stringOrEmpty(name))
    .map(({ name, target, assets }) => ({
      name: stringOrEmpty(name),
      target: Math.min(1, parseNonNegativeNumberOr(target, 0)),
      assets: filterRecords(assets)
        .map(({ sym, ticker, w }) => ({
          sym: stringOrEmpty(sym),
          ticker: stringOrEmpty(ticker) || getPairTicker(stringOrEmpty(sym)),
          w: parseNonNegativeNumberOrNaN(w),
        }))
        .filter(({ sym, w }) => sym && w >= 0),
    }));
  const { name, target } = recordOrEmpty(stored['fund']);
  return {
    cats,
    fund: {
      name: stringOrEmpty(name) || T('Валютный фонд'),
      target: Math.min(1, parseNonNegativeNumberOr(target, getRemainingShare(cats))),
    },
  };
}

/**
 * Returns the settings of the rebalancing bot, created or repaired if necessary. This is the stored object itself, and
 * each call replaces its lists, so don't keep them.
 */
export function getRebalanceSettings(): RebalanceSettings {
  const diarySettings = engine.get()?.settings;
  const storedSettings = diarySettings?.['bot'];
  const stored: Record<string, unknown> =
    isRecord(storedSettings) && Array.isArray(storedSettings['cats']) ? storedSettings : createTargetsFromPortfolio();
  if (diarySettings) diarySettings['bot'] = stored;

  const { from, to, years } = stored;
  const parseInLimits = (name: keyof typeof SETTING_LIMITS, fallback: number): number =>
    clamp(parseNonNegativeNumberOr(stored[name], fallback), SETTING_LIMITS[name][0], SETTING_LIMITS[name][1]);
  const tf = parseRebalanceTimeframe(stored['tf']);
  const mode = parseChoice(stored['mode'], ['rel'], 'pp');
  return Object.assign(stored, parsePlan(stored), {
    threshold: parseInLimits('threshold', DEFAULT_THRESHOLD[mode]),
    mode,
    freq: parseChoice(stored['freq'], tf === '1D' ? ['W', 'M'] : ['bar', 'W', 'M'], 'D'),
    fee: parseInLimits('fee', 0.1),
    capital: parseInLimits('capital', 10_000),
    tf,
    from: isCalendarDay(from)
      ? from
      : addDays(getToday(), -Math.round(365 * Math.min(100, parseNonNegativeNumberOrNaN(years) || 2))),
    to: isCalendarDay(to) ? to : '',
  });
}
