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
  avgPrice,
  calculateAveragePriceAfterOperation,
  costBasis,
  calculateSaleResult,
  setManualAveragePrice,
  tradeResult,
} from './figures/cost-basis';
import {
  curCodes,
  curList,
  fiatCfg,
  fxLive,
  fxSrc,
  isCode,
  isFiat,
  ownCur,
  setFiatCfg,
  setFxLive,
} from './document/currencies';
import { listRequiredFiatCodes } from './document/asset-currency';
import { mergeImportedReports, type ImportResult } from './opening/import';
import { createLiveView, storeLiveDataInDocument } from './days/live-view';
import { applyLivePricesToClosedDays } from './days/apply-live-prices';
import { listExchangerQuotes, archivePastExchangerQuotes } from './rates/exchanger-history';
import { isTv } from './document/assets';
import { getDefaultExchangeOfHolding, listHoldingsByExchange, mk, getPrimaryExchange } from './days/exchange-holdings';
import { getBitcoinAndUsdcPrices } from './rates/market-snapshot';
import { requireComputedDiary, requireOpenDiary, rebuild, replaceComputedDiary } from './opening/open-diary';
import { allViews, lastClosed, rangeViews, view, views } from './days/find-views';
import { getExchangeRatesOnDay } from './rates/rates-on-day';
import {
  type DayRates,
  convertDollarsAtDayRate,
  getPnlInCurrency,
  retIn,
  getDayExchangeRate,
} from './rates/day-in-currency';
import {
  getCurrentDollarRateInRubles,
  getCurrentExchangeRate,
  rateBuy,
  ratesBuyNow,
  getRatesExceptRubleAndBitcoin,
} from './rates/current-rates';
import { mwr, stats } from './figures/returns';
import { assetRows, listAssetsFullySoldSinceClose, sortRows } from './figures/asset-rows';
import { deleteStake, storeStake, stake, summarizeAssetStakes, createRewardOperations, stakes } from './staking/stakes';
import { findOperationEmptyingStake } from './figures/emptied-stake';
import { listStakeChanges, getStakeEndDayIfEnded, listStakeEnds, listStakeEndsAndTermChanges } from './staking/journal';
import type { StakingContext } from './staking/stake-splits';
import { calculateStakePlan } from './staking/plan';
import {
  addMonthsIso,
  STAKE_PAYOUTS,
  STAKE_VKEYS,
  stakeApy,
  stakeAprAt,
  stakeEvery,
  stakeSnap,
} from './staking/schedule';
import { allocation, composition } from './figures/structure';
import { previewOperationRemoval, findShortfallsCausedByEdit } from './figures/what-if';
import type { Settings } from './settings';
import type { Asset, Day, DayView, LiveView, Operation, PriceTable, Stake, StakePlan } from './types';
import { candles } from './figures/value-candles';
import { isLastDayClosedBeforeEnd } from './days/compute-diary';
import { hasNewlyPricedAsset, getPriceInDollarsOnDay } from './days/price-on-day';
import { dayNow } from '../foundation/time/days';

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
  STAKE_VKEYS,
  addMonthsIso,
  stakeApy,
  stakeAprAt,
  stakeEvery,
  stakeSnap,
  stakePlan: (stake: Stake, until: Day = dayNow()) => calculateStakePlan(stake, until),
  stakeEndDay: (stake: Stake, plan?: StakePlan | null) =>
    getStakeEndDayIfEnded(stake, plan ?? calculateStakePlan(stake, dayNow())),
  ...bindFirstArgument(() => requireComputedDiary().index, {
    stakes,
    stake,
    stakeChanges: ({ doc }: StakingContext) => listStakeChanges(doc),
    stakeOps: (journal: StakingContext, until: Day = dayNow()) => createRewardOperations(journal, until),
    stakeEnds: (journal: StakingContext) => listStakeEnds(journal, Date.now()),
    stakeJournal: (journal: StakingContext) => listStakeEndsAndTermChanges(journal, Date.now()),
    stakedQty: (journal: StakingContext, asset: string) => summarizeAssetStakes(journal, asset, dayNow()),
  }),
  /**
   * The operation that removed the stake's units from the portfolio. Null if the portfolio still holds the units, or
   * didn't hold them when the stake started.
   */
  stakeGoneWith: (stake: Stake) => findOperationEmptyingStake(requireComputedDiary(), stake),
  saveStake(stake: Stake | Omit<Stake, 'id'>): Stake {
    const stored = storeStake(requireComputedDiary().index, stake, Date.now());
    rebuild();
    return stored;
  },
  removeStake(id: string): void {
    deleteStake(requireOpenDiary(), id);
    rebuild();
  },
};

const rates = {
  isCode,
  isFiat,
  retIn,
  ...bindFirstArgument(settings, {
    curList,
    curCodes,
    ownCur,
    fiatCfg,
    setFiatCfg,
    fxLive,
    setFxLive,
    fxSrc,
    heardSoFar: listExchangerQuotes,
    keepHeard: (view: Settings) => archivePastExchangerQuotes(view, dayNow()),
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
    fxBuyNow: (computed: ComputedDiary) => rateBuy(computed, 'RUB'),
    ratesNow: (computed: ComputedDiary) => getRatesExceptRubleAndBitcoin(computed, getBitcoinAndUsdcPrices()),
    rateBuy,
    ratesBuyNow,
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
  isTv,
  mk,
  ...bindFirstArgument(requireComputedDiary, {
    liveView: (computed: ComputedDiary, prices: PriceTable, day: Day = dayNow()) =>
      createLiveView(computed, prices, day, getBitcoinAndUsdcPrices()),
    /**
     * Stores the live prices in the diary. If an asset got its first price and the diary's figures need this price,
     * also recomputes all days and returns true.
     */
    trackLive(computed: ComputedDiary, live: LiveView, prices: PriceTable): boolean {
      const isNew = hasNewlyPricedAsset(computed, prices);
      storeLiveDataInDocument(computed, live, prices, Date.now());
      if (isNew) rebuild();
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
    exHoldings: (computed: ComputedDiary, id: string) => listHoldingsByExchange(computed, id, dayNow()),
    primaryEx: (computed: ComputedDiary, id: string) => getPrimaryExchange(computed, id, dayNow()),
    missingDays: (computed: ComputedDiary, today: Day = dayNow()) => listUnclosedDays(computed, today),
    missingCloses: findMissingClosingPrices,
    closedTooEarly: (computed: ComputedDiary) => isLastDayClosedBeforeEnd(computed),
  }),
  closeDay(day: Day, closes: ClosingPrices, extra: DayCloseDetails = {}): boolean {
    const closed = closeDay(requireComputedDiary(), day, closes, extra, getBitcoinAndUsdcPrices(), dayNow());
    if (closed) replaceComputedDiary(closed);
    return closed !== null;
  },
  /**
   * Updates closed days with stored live prices and exchanger quotes that are more reliable than the days' own figures.
   * Returns whether any day changed.
   */
  offerSeen(): boolean {
    const improved = applyLivePricesToClosedDays(requireComputedDiary(), dayNow());
    if (improved) rebuild();
    return improved;
  },
  /** Replaces prices of closed days by those in `closes` that are more reliable. Returns how many days changed. */
  improveCloses(closes: readonly KnownClosingPrice[]): number {
    const improved = applyMoreReliableClosingPrices(requireComputedDiary(), closes);
    if (improved > 0) rebuild();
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
  sortRows,
  saleResult: calculateSaleResult,
  ...bindFirstArgument(requireComputedDiary, {
    views,
    view,
    lastClosed,
    allViews,
    rangeViews,
    candles,
    stats,
    mwr,
    allocation,
    composition,
    costBasis,
    tradeResult,
    avgPrice,
    avgPriceWith: calculateAveragePriceAfterOperation,
    assetRows,
    soldRows: listAssetsFullySoldSinceClose,
    removal: (computed: ComputedDiary, op: Operation, byCategory: boolean) =>
      previewOperationRemoval(computed, op, byCategory, dayNow()),
    shortfallsWith: (computed: ComputedDiary, op: Operation, byCategory: boolean) =>
      findShortfallsCausedByEdit(computed, op, byCategory, dayNow()),
    setEntryPrice: (computed: ComputedDiary, id: string, avg?: number | null) =>
      setManualAveragePrice(computed, id, avg, Date.now()),
  }),
  applyImport(result: ImportResult): void {
    mergeImportedReports(requireOpenDiary(), result, Date.now());
    rebuild();
  },
};

/** The engine's functions for staking, exchange rates, closed days and results. They become members of `engine`. */
export const engineFigures = { ...staking, ...rates, ...days, ...results };
