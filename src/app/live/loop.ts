/**
 * Starts the loops that fetch prices and other live data, and collects the functions that other modules call as members
 * of `app`.
 */
import { native } from '../../foundation/native';
import { on } from '../../foundation/bus';
import { ignoreFailure } from '../../foundation/time/waiting';
import { candles } from '../../market/candles';
import { findMidnightPriceInCandles, getMarketChangeToday, getMidnightPrice } from '../days/day-change';
import { closeMissingDays } from '../days/day-closing';
import { fetchMidnightPrices } from '../days/market-midnight-prices';
import { fillMissingClosingPrices } from '../days/day-repair';
import { fetchCandlesOfNewStock } from '../days/stock-closes';
import {
  watchNetworkStatus,
  renderNetworkIndicator,
  getNetworkStatus,
  updateNetworkIndicators,
  updateServerIndicators,
} from '../frame/network-status';
import { getQuoteStatusTexts } from '../frame/status';
import { getPeriodRange, listPeriods } from '../kit/periods';
import { getQuoteFigures, selectQuoteTicker } from '../quotes/quote-display';
import { OFFICIAL_DOLLAR_RATE_QUOTE, DEFAULT_QUOTES, getQuoteList } from '../quotes/quote-list';
import { refreshOfficialDollarRate } from '../quotes/refresh-official-dollar-rate';
import { startPollingMarket } from '../quotes/watched-markets';
import { getDisplayCurrency } from '../rates/display-currency';
import { getExchangeRateError } from '../rates/fx-errors';
import { backfillExchangeRates } from '../rates/fx-history';
import { refreshExchangeRates } from '../rates/fx-rates';
import { saveDiaryLater, saveDiaryNow } from '../save';
import { state } from '../state';
import './event-handlers';
import { isRunningInBackground } from './background';
import { saveAndRefreshDiary, refreshAfterDiaryChange, copyDrawingsToAverageCharts } from './data-change';
import { clearLivePrices, updateAssetPrices } from './map-prices';
import { listHeldExchangeAssets, listMarketKeysToPoll } from './market-keys';
import { loadPriceSamples } from './price-samples';
import { refreshLiveFigures } from './refresh-live';
import { updateSlowData, startSlowDataLoop } from './slow-loop';
import { updateMarketPriceNow, updatePricesAndFigures } from './tick';
import { calculateMissing24HourChange, fetch24HourChanges } from './tickers';
import { updateTrayText } from './tray-text';
import { updateStockQuotes, listTradingViewTickers, fetchMissingQuotesFromYahoo } from './tv-loop';

const TV_INTERVAL = 30_000;
const CANDLE_SYNC_DELAY = Number((globalThis as { QZ_CANDLES_DELAY?: unknown }).QZ_CANDLES_DELAY ?? 2500);

let hasListeners = false;
let tvTimer: ReturnType<typeof setInterval> | undefined;
let candlesTimer: ReturnType<typeof setTimeout> | undefined;

function addListeners(): void {
  if (hasListeners) return;
  hasListeners = true;
  watchNetworkStatus();
  if (native.desktop) on('live', updateTrayText);
  on('data:changed', fetchCandlesOfNewStock);
  on('net:online', () => {
    if (state.paused) return;
    void updatePricesAndFigures(true);
    ignoreFailure(refreshExchangeRates());
    ignoreFailure(candles.sync());
  });
  // Whether the app's server had stopped answering. The device can be online at that time.
  let isServerUnreachable = false;
  on('server:conn', (answers) => {
    if (answers && isServerUnreachable && !state.paused) ignoreFailure(refreshExchangeRates());
    isServerUnreachable = !answers;
  });
}

function startLoop(): void {
  addListeners();
  void updatePricesAndFigures(true);
  startSlowDataLoop();
  loadPriceSamples();
  clearInterval(tvTimer);
  tvTimer = setInterval(() => void updateStockQuotes(), TV_INTERVAL);
  void updateStockQuotes();
  clearTimeout(candlesTimer);
  candlesTimer = setTimeout(() => candles.start(), CANDLE_SYNC_DELAY);
}

/**
 * Functions for live prices, exchange rates, closing days, saving the diary and the quote list. `app.ts` adds them to
 * `app`, and most other modules call them as members of `app`.
 */
export const loop = {
  startLoop,
  tick: updatePricesAndFigures,
  askAtOnce: updateMarketPriceNow,
  refreshLive: refreshLiveFigures,
  background: isRunningInBackground,
  symbolsToPoll: listMarketKeysToPoll,
  marketAssets: listHeldExchangeAssets,
  mapPrices: updateAssetPrices,
  forgetLive: clearLivePrices,
  watchMarket: startPollingMarket,
  DEFAULT_QUOTES,
  CBR_QUOTE: OFFICIAL_DOLLAR_RATE_QUOTE,
  quoteList: getQuoteList,
  quoteTicker: selectQuoteTicker,
  quoteData: getQuoteFigures,
  yahooFill: fetchMissingQuotesFromYahoo,
  tvTickers: listTradingViewTickers,
  tvTick: updateStockQuotes,
  refreshCbr: refreshOfficialDollarRate,
  slowTick: updateSlowData,
  pull24: fetch24HourChanges,
  fill24: calculateMissing24HourChange,
  dayChange: getMarketChangeToday,
  dayOpen: getMidnightPrice,
  dayBase: findMidnightPriceInCandles,
  pullDayOpens: fetchMidnightPrices,
  refreshFx: refreshExchangeRates,
  backfillFx: backfillExchangeRates,
  fxError: getExchangeRateError,
  closeMissing: closeMissingDays,
  fillDayPrices: fillMissingClosingPrices,
  statusText: getQuoteStatusTexts,
  netState: getNetworkStatus,
  updateNet: updateNetworkIndicators,
  netHtml: renderNetworkIndicator,
  updateServerDot: updateServerIndicators,
  save: saveDiaryLater,
  saveChange: saveDiaryNow,
  syncSources: copyDrawingsToAverageCharts,
  afterDataChange: saveAndRefreshDiary,
  followChange: refreshAfterDiaryChange,
  displayCur: getDisplayCurrency,
  periodRange: getPeriodRange,
  periods: listPeriods,
};
