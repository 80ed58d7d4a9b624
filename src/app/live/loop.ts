/**
 * Starts the loops that fetch prices and other live data, and collects the functions that other modules call on
 * `QZ.app`.
 */
import { native } from '../../foundation/native';
import { on } from '../../foundation/bus';
import { ignoreFailure } from '../../foundation/time/waiting';
import { candles } from '../../market/candles';
import { dayBase, dayChange, dayOpen } from '../days/day-change';
import { closeMissing } from '../days/day-closing';
import { pullDayOpens } from '../days/market-midnight-prices';
import { fillDayPrices } from '../days/day-repair';
import { findNewStockAndFetchCandles } from '../days/stock-closes';
import { watchNetworkStatus, netHtml, netState, updateNet, updateServerDot } from '../frame/network-status';
import { statusText } from '../frame/status';
import { periodRange, periods } from '../kit/periods';
import { quoteData, quoteTicker } from '../quotes/quote-display';
import { CBR_QUOTE, DEFAULT_QUOTES, quoteList } from '../quotes/quote-list';
import { refreshCbr } from '../quotes/refresh-official-dollar-rate';
import { startPollingMarket } from '../quotes/watched-markets';
import { displayCur } from '../rates/display-currency';
import { fxError } from '../rates/fx-errors';
import { backfillFx } from '../rates/fx-history';
import { refreshFx } from '../rates/fx-rates';
import { save, saveDiaryNow } from '../save';
import { state } from '../state';
import './event-handlers';
import { background } from './background';
import { afterDataChange, refreshAfterDiaryChange, syncSources } from './data-change';
import { clearLivePrices, mapPrices } from './map-prices';
import { marketAssets, symbolsToPoll } from './market-keys';
import { loadPriceSamples } from './price-samples';
import { refreshLive } from './refresh-live';
import { slowTick, startMinuteUpdateLoop } from './slow-loop';
import { updateMarketPriceNow, tick } from './tick';
import { fill24, pull24 } from './tickers';
import { updateTrayText } from './tray-text';
import { tvTick, tvTickers, yahooFill } from './tv-loop';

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
  on('data:changed', findNewStockAndFetchCandles);
  on('net:online', () => {
    if (state.paused) return;
    void tick(true);
    ignoreFailure(refreshFx());
    ignoreFailure(candles.sync());
  });
  // Whether the app's server had stopped answering. The device can be online at that time.
  let isServerUnreachable = false;
  on('server:conn', (answers) => {
    if (answers && isServerUnreachable && !state.paused) ignoreFailure(refreshFx());
    isServerUnreachable = !answers;
  });
}

function startLoop(): void {
  addListeners();
  void tick(true);
  startMinuteUpdateLoop();
  loadPriceSamples();
  clearInterval(tvTimer);
  tvTimer = setInterval(() => void tvTick(), TV_INTERVAL);
  void tvTick();
  clearTimeout(candlesTimer);
  candlesTimer = setTimeout(() => candles.start(), CANDLE_SYNC_DELAY);
}

/**
 * Functions for live prices, exchange rates, closing days, saving the diary and the quote list. `app.ts` adds them to
 * `app`, and most other modules call them as members of `app`.
 */
export const loop = {
  startLoop,
  tick,
  askAtOnce: updateMarketPriceNow,
  refreshLive,
  background,
  symbolsToPoll,
  marketAssets,
  mapPrices,
  forgetLive: clearLivePrices,
  watchMarket: startPollingMarket,
  DEFAULT_QUOTES,
  CBR_QUOTE,
  quoteList,
  quoteTicker,
  quoteData,
  yahooFill,
  tvTickers,
  tvTick,
  refreshCbr,
  slowTick,
  pull24,
  fill24,
  dayChange,
  dayOpen,
  dayBase,
  pullDayOpens,
  refreshFx,
  backfillFx,
  fxError,
  closeMissing,
  fillDayPrices,
  statusText,
  netState,
  updateNet,
  netHtml,
  updateServerDot,
  save,
  saveChange: saveDiaryNow,
  syncSources,
  afterDataChange,
  followChange: refreshAfterDiaryChange,
  displayCur,
  periodRange,
  periods,
};
