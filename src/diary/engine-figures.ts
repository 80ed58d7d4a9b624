/** The engine's functions for staking, exchange rates, the live view, closing days, returns, costs and the import. */
import type { ComputedDiary } from './document/computed-diary';
import { bindFirstArgument } from './opening/bind-first-argument';
import {
  closeDay,
  type DayCloseDetails,
  markClosingPricesForRecheck,
  markOutdatedDaysForRecheck,
  applyMoreReliableClosingPrices,
  findMissingClosingPrices,
  listUnclosedDays,
  type ClosingPrices,
} from './days/close-day';
import type { KnownClosingPrice } from './days/merge-day-records';
import {
  getAverageUnitCost,
  calculateAveragePriceAfterOperation,
  getCostBasis,
  calculateSaleResult,
  setManualAveragePrice,
  findSaleResult,
} from './figures/cost-basis';
import {
  listCurrenciesWithDailyResults,
  listSelectedCurrencies,
  getExchangeRateSettings,
  getStoredExchangeRates,
  getRateSource,
  isValidCurrencyCode,
  isNonDollarFiat,
  hasDailyResultsInCurrency,
  changeExchangeRateSettings,
  storeExchangeRate,
} from './document/currencies';
import { listRequiredFiatCodes } from './document/asset-currency';
import { mergeImportedReports, type ImportResult } from './opening/import';
import { createLiveView, storeLatestPricesInDiary } from './days/live-view';
import { applyLivePricesToClosedDays } from './days/apply-live-prices';
import { listExchangerQuotes, archivePastExchangerQuotes } from './rates/exchanger-history';
import { isPricedByTradingView } from './document/assets';
import {
  getDefaultExchangeOfHolding,
  listHoldingsByExchange,
  getMarketKeyOfAsset,
  getPrimaryExchange,
} from './days/exchange-holdings';
import { getBitcoinAndUsdcPrices } from './rates/market-snapshot';
import { requireComputedDiary, requireOpenDiary, recomputeOpenDiary, replaceComputedDiary } from './opening/open-diary';
import {
  listDayViewsWithToday,
  getLastDayView,
  listDayViewsInRange,
  findDayView,
  listDayViews,
} from './days/find-views';
import { getExchangeRatesOnDay } from './rates/rates-on-day';
import {
  type DayRates,
  convertDollarsAtDayRate,
  getPnlInCurrency,
  getDayReturnInCurrency,
  getDayExchangeRate,
} from './rates/day-in-currency';
import {
  getCurrentDollarRateInRubles,
  getCurrentExchangeRate,
  getBuyRate,
  getCurrentBuyRates,
  getRatesExceptRubleAndBitcoin,
} from './rates/current-rates';
import { calculateMoneyWeightedReturn, calculatePeriodStats } from './figures/returns';
import {
  calculateRealizedGain,
  listAssetRows,
  listAssetsFullySoldSinceClose,
  sortAssetRows,
} from './figures/asset-rows';
import {
  deleteStake,
  storeStake,
  findStakeById,
  summarizeAssetStakes,
  createRewardOperations,
  listStakes,
} from './staking/stakes';
import { findOperationEmptyingStake } from './figures/emptied-stake';
import { listStakeChanges, getStakeEndDayIfEnded, listStakeEnds, listStakeEndsAndTermChanges } from './staking/journal';
import type { StakingContext } from './staking/stake-splits';
import { calculateStakePlan } from './staking/plan';
import {
  addMonthsToDay,
  STAKE_PAYOUTS,
  STAKE_VERSION_FIELDS,
  getStakeApy,
  getStakeAprOnDay,
  getPayoutIntervalDays,
  createStakeVersion,
} from './staking/schedule';
import { compareAllocationWithPlan, listAssetsByCategory } from './figures/structure';
import { previewOperationRemoval, findShortfallsCausedByEdit } from './figures/what-if';
import type { Settings } from './settings';
import type { Asset, Day, DayView, LiveView, Operation, PriceTable, Stake, StakePlan } from './types';
import { createValueCandles } from './figures/value-candles';
import { isLastDayClosedBeforeEnd } from './days/compute-diary';
import { hasNewlyPricedAsset, getPriceInDollarsOnDay } from './days/price-on-day';
import { getToday } from '../foundation/time/days';

/**
 * The days that `doubtOldDays` has checked since the app started, by portfolio id. Later calls skip these days, except
 * a day that has no version of the closing rules, for example because it comes from a backup.
 */
const recheckedDaysByPortfolio = new Map<string, Set<Day>>();

const settings = (): Settings => requireOpenDiary().settings;
const getRateNow = (currency: string): number | null =>
  getCurrentExchangeRate(requireComputedDiary(), currency, getBitcoinAndUsdcPrices());

const staking = {
  STAKE_PAYOUTS,
  STAKE_VKEYS: STAKE_VERSION_FIELDS,
  addMonthsIso: addMonthsToDay,
  stakeApy: getStakeApy,
  stakeAprAt: getStakeAprOnDay,
  stakeEvery: getPayoutIntervalDays,
  stakeSnap: createStakeVersion,
  stakePlan: (stake: Stake, until: Day = getToday()) => calculateStakePlan(stake, until),
  stakeEndDay: (stake: Stake, plan?: StakePlan | null) =>
    getStakeEndDayIfEnded(stake, plan ?? calculateStakePlan(stake, getToday())),
  ...bindFirstArgument(() => requireComputedDiary().index, {
    stakes: listStakes,
    stake: findStakeById,
    stakeChanges: ({ doc }: StakingContext) => listStakeChanges(doc),
    stakeOps: (journal: StakingContext, until: Day = getToday()) => createRewardOperations(journal, until),
    stakeEnds: (journal: StakingContext) => listStakeEnds(journal, Date.now()),
    stakeJournal: (journal: StakingContext) => listStakeEndsAndTermChanges(journal, Date.now()),
    stakedQty: (journal: StakingContext, asset: string) => summarizeAssetStakes(journal, asset, getToday()),
  }),
  /**
   * The operation that removed the stake's units from the portfolio. Null if the portfolio still holds the units, or
   * didn't hold them when the stake started.
   */
  stakeGoneWith: (stake: Stake) => findOperationEmptyingStake(requireComputedDiary(), stake),
  saveStake(stake: Stake | Omit<Stake, 'id'>): Stake {
    const stored = storeStake(requireComputedDiary().index, stake, Date.now());
    recomputeOpenDiary();
    return stored;
  },
  removeStake(id: string): void {
    deleteStake(requireOpenDiary(), id);
    recomputeOpenDiary();
  },
};

const rates = {
  isCode: isValidCurrencyCode,
  isFiat: isNonDollarFiat,
  retIn: getDayReturnInCurrency,
  ...bindFirstArgument(settings, {
    curList: listSelectedCurrencies,
    curCodes: listCurrenciesWithDailyResults,
    ownCur: hasDailyResultsInCurrency,
    fiatCfg: getExchangeRateSettings,
    setFiatCfg: changeExchangeRateSettings,
    fxLive: getStoredExchangeRates,
    setFxLive: storeExchangeRate,
    fxSrc: getRateSource,
    heardSoFar: listExchangerQuotes,
    keepHeard: (view: Settings) => archivePastExchangerQuotes(view, getToday()),
  }),
  /**
   * The codes of all national currencies whose exchange rates the diary needs: the ruble, the others in which amounts
   * are shown, and those of the assets.
   */
  fiatCodes: (): string[] => listRequiredFiatCodes(requireOpenDiary()),
  ...bindFirstArgument(requireComputedDiary, {
    rate: (computed: ComputedDiary, currency?: string | null) =>
      getCurrentExchangeRate(computed, currency, getBitcoinAndUsdcPrices()),
    fxNow: (computed: ComputedDiary) => getCurrentDollarRateInRubles(computed, getBitcoinAndUsdcPrices()),
    fxBuyNow: (computed: ComputedDiary) => getBuyRate(computed, 'RUB'),
    ratesNow: (computed: ComputedDiary) => getRatesExceptRubleAndBitcoin(computed, getBitcoinAndUsdcPrices()),
    rateBuy: getBuyRate,
    ratesBuyNow: getCurrentBuyRates,
    ratesThen: getExchangeRatesOnDay,
  }),
  /**
   * Returns how many units of a currency one dollar was worth on a day, or null if unknown. For the ruble and bitcoin,
   * this is the portfolio's value in that currency divided by its value in dollars. If these values are unknown, the
   * exchange rate stored with the day is used. If `cost` is true, the stored rate is used first. For other currencies,
   * this is the stored rate, or the current rate if the day is today and has no stored one.
   */
  unitsAt: (view: DayRates | null, currency?: string | null, cost?: boolean) =>
    getDayExchangeRate(view, currency, cost, getRateNow),
  inCur: (view: DayView, amount: number | null | undefined, currency?: string | null) =>
    convertDollarsAtDayRate(view, amount, currency, getRateNow),
  pnlIn: (view: DayView | null, currency?: string | null) => getPnlInCurrency(view, currency, getRateNow),
};

const days = {
  isTv: isPricedByTradingView,
  mk: getMarketKeyOfAsset,
  ...bindFirstArgument(requireComputedDiary, {
    liveView: (computed: ComputedDiary, prices: PriceTable, day: Day = getToday()) =>
      createLiveView(computed, prices, day, getBitcoinAndUsdcPrices()),
    /**
     * Stores the live prices in the diary. If an asset got its first price and the diary's figures need this price,
     * also recomputes all days and returns true.
     */
    trackLive(computed: ComputedDiary, live: LiveView, prices: PriceTable): boolean {
      const isNew = hasNewlyPricedAsset(computed, prices);
      storeLatestPricesInDiary(computed, live, prices, Date.now());
      if (isNew) recomputeOpenDiary();
      return isNew;
    },
    lastPrice: ({ index }: ComputedDiary, id: string) => index.getLastPrice(id) || undefined,
    worthOn: getPriceInDollarsOnDay,
    /**
     * Whether a price of the asset is stored for this very day. Otherwise its price is estimated from those of other
     * days.
     */
    isPriced: ({ index }: ComputedDiary, id: string, day: Day) => index.listCloses(id).some(({ d }) => d === day),
    assetEx: ({ index }: ComputedDiary, of: Asset | string) =>
      getDefaultExchangeOfHolding(typeof of === 'string' ? index.findAsset(of) : of),
    exHoldings: (computed: ComputedDiary, id: string) => listHoldingsByExchange(computed, id, getToday()),
    primaryEx: (computed: ComputedDiary, id: string) => getPrimaryExchange(computed, id, getToday()),
    missingDays: (computed: ComputedDiary, today: Day = getToday()) => listUnclosedDays(computed, today),
    missingCloses: findMissingClosingPrices,
    closedTooEarly: (computed: ComputedDiary) => isLastDayClosedBeforeEnd(computed),
  }),
  closeDay(day: Day, closes: ClosingPrices, extra: DayCloseDetails = {}): boolean {
    const closed = closeDay(requireComputedDiary(), day, closes, extra, getBitcoinAndUsdcPrices(), getToday());
    if (closed) replaceComputedDiary(closed);
    return closed !== null;
  },
  /**
   * Updates closed days with stored live prices and exchanger quotes that are more reliable than the days' own figures.
   * Returns whether any day changed.
   */
  offerSeen(): boolean {
    const improved = applyLivePricesToClosedDays(requireComputedDiary(), getToday());
    if (improved) recomputeOpenDiary();
    return improved;
  },
  /** Replaces prices of closed days by those in `closes` that are more reliable. Returns how many days changed. */
  improveCloses(closes: readonly KnownClosingPrice[]): number {
    const improved = applyMoreReliableClosingPrices(requireComputedDiary(), closes);
    if (improved > 0) recomputeOpenDiary();
    return improved;
  },
  /** Marks the stored closing prices for which `isWrong` returns true, so that they are looked up again. */
  doubtCloses(isWrong: (id: string, day: Day) => boolean): void {
    markClosingPricesForRecheck(requireOpenDiary(), isWrong);
    requireComputedDiary().memo.delete('missing closes');
  },
  /**
   * Marks days that were closed by outdated rules of the app, so that most of their share prices and exchange rates are
   * looked up again. `markOutdatedDaysForRecheck` describes the exceptions.
   */
  doubtOldDays(): void {
    const { pfId = '' } = requireOpenDiary();
    const recheckedDays = recheckedDaysByPortfolio.get(pfId) ?? new Set();
    recheckedDaysByPortfolio.set(pfId, recheckedDays);
    if (markOutdatedDaysForRecheck(requireOpenDiary(), recheckedDays) > 0)
      requireComputedDiary().memo.delete('missing closes');
  },
};

const results = {
  sortRows: sortAssetRows,
  saleResult: calculateSaleResult,
  ...bindFirstArgument(requireComputedDiary, {
    views: listDayViews,
    view: findDayView,
    lastClosed: getLastDayView,
    allViews: listDayViewsWithToday,
    rangeViews: listDayViewsInRange,
    candles: createValueCandles,
    stats: calculatePeriodStats,
    mwr: calculateMoneyWeightedReturn,
    allocation: compareAllocationWithPlan,
    composition: listAssetsByCategory,
    costBasis: getCostBasis,
    tradeResult: findSaleResult,
    realizedGain: calculateRealizedGain,
    avgPrice: getAverageUnitCost,
    avgPriceWith: calculateAveragePriceAfterOperation,
    assetRows: listAssetRows,
    soldRows: listAssetsFullySoldSinceClose,
    removal: (computed: ComputedDiary, op: Operation, byCategory: boolean) =>
      previewOperationRemoval(computed, op, byCategory, getToday()),
    shortfallsWith: (computed: ComputedDiary, op: Operation, byCategory: boolean) =>
      findShortfallsCausedByEdit(computed, op, byCategory, getToday()),
    setEntryPrice: (computed: ComputedDiary, id: string, avg?: number | null) =>
      setManualAveragePrice(computed, id, avg, Date.now()),
  }),
  applyImport(result: ImportResult): void {
    mergeImportedReports(requireOpenDiary(), result, Date.now());
    recomputeOpenDiary();
  },
};

/** The engine's functions for staking, exchange rates, closed days and results. They become members of `engine`. */
export const engineFigures = { ...staking, ...rates, ...days, ...results };
