/** The live loops, and all that the rest of the app asks of them. */
import { native } from '../foundation/native';
import { QZ } from '../foundation/qz';
import { candles } from '../market/candles';
import { background } from './background';
import { afterDataChange, syncSources } from './data-change';
import { dayBase, dayChange, dayOpen } from './day-change';
import { closeMissing } from './day-closing';
import { pullDayOpens } from './day-opens';
import { fillDayPrices, repairDays } from './day-repair';
import { displayCur } from './display-currency';
import { fxError } from './fx-errors';
import { backfillFx } from './fx-history';
import { refreshFx } from './fx-rates';
import { mapPrices } from './map-prices';
import { marketAssets, symbolsToPoll } from './market-keys';
import { followNetwork, netHtml, netState, updateNet, updateServerDot } from './network-sign';
import { quietly } from './patience';
import { periodRange, periods } from './periods';
import { readSamples } from './price-samples';
import { quoteData, quoteTicker } from './quote-display';
import { CBR_QUOTE, DEFAULT_QUOTES, quoteList } from './quote-list';
import { refreshCbr } from './refresh-dollar';
import { refreshLive } from './refresh-live';
import { save } from './save';
import { slowTick, startSlowLoop } from './slow-loop';
import { state } from './state';
import { statusText } from './status';
import { tick } from './tick';
import { fill24, pull24 } from './tickers';
import { tellTray } from './tray-text';
import { tvTick, tvTickers, yahooFill } from './tv-loop';
import { watchMarket } from './watched-markets';

const TV_EVERY = 30_000;
const CANDLES_IN = Number((globalThis as { QZ_CANDLES_DELAY?: unknown }).QZ_CANDLES_DELAY ?? 2500);

let following = false;
let tvTimer: ReturnType<typeof setInterval> | undefined;
let candlesTimer: ReturnType<typeof setTimeout> | undefined;

function follow(): void {
  if (following) return;
  following = true;
  followNetwork();
  if (native.desktop) QZ.on('live', tellTray);
  QZ.on('net:online', () => {
    if (state.paused) return;
    void tick(true);
    quietly(candles.sync());
  });
}

function startLoop(): void {
  follow();
  void tick(true);
  startSlowLoop();
  readSamples();
  clearInterval(tvTimer);
  tvTimer = setInterval(() => void tvTick(), TV_EVERY);
  void tvTick();
  clearTimeout(candlesTimer);
  candlesTimer = setTimeout(() => candles.start(), CANDLES_IN);
}

export const loop = {
  startLoop, tick, refreshLive, background, symbolsToPoll, marketAssets, mapPrices, watchMarket,
  DEFAULT_QUOTES, CBR_QUOTE, quoteList, quoteTicker, quoteData, yahooFill, tvTickers, tvTick, refreshCbr,
  slowTick, pull24, fill24, dayChange, dayOpen, dayBase, pullDayOpens,
  refreshFx, backfillFx, fxError,
  closeMissing, repairDays, fillDayPrices,
  statusText, netState, updateNet, netHtml, updateServerDot,
  save, syncSources, afterDataChange, displayCur, periodRange, periods,
};
