/**
 * The instruments whose candles are archived: held assets, sold shares whose closing prices are still missing, the
 * quote list, and shares that are in a demo account or watched by an alert.
 */
import { hasMarketDependentPrice } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { candleArchive } from './device-archive';
import { getCommonPairSymbol, AVERAGE_EXCHANGE, DEFAULT_EXCHANGE, isExchangeOrAverage } from '../exchanges/exchanges';
import { ARCHIVED_TIMEFRAMES } from '../bars/timeframes';
import { getSpaceSeparatedYahooSymbols } from '../shares/yahoo-symbols';
import type { Instrument, QuoteItem } from '../types';

export const TRADINGVIEW = 'tv';
export const YAHOO_FEED_PREFIX = 'YF:';

export function isTradingViewInstrument(inst: Instrument): boolean {
  return inst.src === TRADINGVIEW;
}

type Candidate = Omit<Instrument, 'key'>;

/**
 * Adds the key to an instrument. A pair of a coin and USDT is archived only once, with the average price of all
 * exchanges.
 */
function addInstrumentKey(candidate: Candidate): Instrument {
  const pair = getCommonPairSymbol(candidate.src, candidate.sym);
  const src = pair ? AVERAGE_EXCHANGE : candidate.src;
  const sym = pair ?? candidate.sym;
  return { ...candidate, src, sym, key: `${src}:${sym}` };
}

function describeAssetInstrument(asset: Asset): Candidate | null {
  const named = { name: asset.ticker || asset.id, assetId: asset.id };
  if (engine.isTv(asset) && asset.tv) {
    const ofTv: Candidate = {
      ...named,
      src: TRADINGVIEW,
      sym: asset.tv,
      yf: getSpaceSeparatedYahooSymbols(asset.tv),
      alt: [],
    };
    if (asset.cur) ofTv.cur = asset.cur;
    return ofTv;
  }
  if (!asset.sym) return null;
  return {
    ...named,
    src: asset.source && isExchangeOrAverage(asset.source) ? asset.source : DEFAULT_EXCHANGE,
    sym: asset.sym,
  };
}

function describeQuoteInstrument(item: QuoteItem, quote: number): Candidate | null {
  const named = { name: item.tr ? T(item.name) : item.name, quote };
  if (item.src === TRADINGVIEW) {
    const ofTv: Candidate = {
      ...named,
      src: TRADINGVIEW,
      sym: item.sym,
      alt: item.alt ?? [],
      yf: item.yf ?? getSpaceSeparatedYahooSymbols(item.sym),
    };
    if (item.type) ofTv.type = item.type;
    return ofTv;
  }
  const src = item.src || DEFAULT_EXCHANGE;
  return isExchangeOrAverage(src) ? { ...named, src, sym: item.sym } : null;
}

function listAssetsToArchive(): Asset[] {
  const doc = engine.get();
  if (!doc) return [];
  const held = engine.qtyNow();
  // A share that has been sold stays in the list until its missing closing prices are there.
  const wanted = new Set(engine.missingCloses().map(({ id }) => id));
  const isWanted = (asset: Asset): boolean => Boolean(held[asset.id]) || (engine.isTv(asset) && wanted.has(asset.id));
  return doc.assets.filter((asset) => hasMarketDependentPrice(asset) && isWanted(asset));
}

/**
 * Returns the instruments of the quote list and of the held assets, each once. Held stablecoins are left out. A sold
 * share is included as long as some of its closing prices are missing.
 */
export function listKnownInstruments(): Instrument[] {
  const byKey = new Map<string, Instrument>();
  const quotes = QZ.app?.quoteList() ?? [];
  for (const candidate of [
    ...listAssetsToArchive().map(describeAssetInstrument),
    ...quotes.map(describeQuoteInstrument),
  ]) {
    if (!candidate) continue;
    const inst = addInstrumentKey(candidate);
    const known = byKey.get(inst.key);
    if (!known) byKey.set(inst.key, inst);
    else if (inst.assetId) known.assetId = inst.assetId;
  }
  return [...byKey.values()];
}

/**
 * Returns `listKnownInstruments()` and the shares that are only traded in a demo account or watched by an alert. Their
 * daily candles are needed to detect splits. An undetected split would look like a loss in the demo account, and could
 * trigger the alert.
 */
export function listInstrumentsToArchive(): Instrument[] {
  const shown = listKnownInstruments();
  const known = new Set(shown.map(({ key }) => key));
  const watched = new Set([...(QZ.paper?.shares() ?? []), ...(QZ.alerts?.watchedShares() ?? [])]);
  const others = [...watched].map((sym) =>
    addInstrumentKey({
      src: TRADINGVIEW,
      sym,
      name: sym,
      yf: getSpaceSeparatedYahooSymbols(sym),
      alt: [],
      daysOnly: true,
    }),
  );
  return [...shown, ...others.filter(({ key }) => !known.has(key))];
}

/**
 * Returns the instrument of a data source and a symbol. If it is a held asset or in the quote list, the result includes
 * the details that are known from there.
 */
export function findInstrument(src: string, sym: string): Instrument {
  const wanted = addInstrumentKey({
    src,
    sym,
    yf: src === TRADINGVIEW ? getSpaceSeparatedYahooSymbols(sym) : null,
    alt: [],
  });
  return listKnownInstruments().find(({ key }) => key === wanted.key) ?? wanted;
}

/**
 * Returns the feed that last delivered the instrument's candles: a TradingView ticker, "YF:" and a Yahoo symbol, or the
 * id of its source. Undefined as long as no feed has delivered any.
 */
export function getLastUsedCandleFeed(inst: Instrument): string | undefined {
  return inst.via ?? ARCHIVED_TIMEFRAMES.map((tf) => candleArchive.getSeries(inst.key, tf).via).find(Boolean);
}

/**
 * Returns the feed that last delivered a TradingView instrument's candles, so that charts can name it. Null for other
 * instruments, and as long as no feed has delivered any.
 */
export function getSubstituteCandleFeed(inst: Instrument): string | null {
  const feed = getLastUsedCandleFeed(inst);
  return !feed || feed === TRADINGVIEW || isExchangeOrAverage(feed) ? null : feed;
}
