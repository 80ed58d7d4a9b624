/** Describes the instrument of a chart cell: its name, price, logo and number format. */
import { getMarketChangeToday } from '../../app/days/day-change';
import { getQuoteFigures } from '../../app/quotes/quote-display';
import { getQuoteName } from '../../app/quotes/quote-rows';
import { getQuoteInstrument, formatQuotePrice } from '../../app/quotes/quote-sheet';
import { state } from '../../app/state';
import type { ValueFormatter } from '../../charts/model/types';
import {
  type GetAveragePrice,
  createAveragePriceGetter,
  isQuotedInDollars,
} from '../../charts/widgets/annotations/find-assets';
import { hasMarketDependentPrice } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { renderAssetIcon } from '../../foundation/icons';
import { logos } from '../../foundation/logos';
import type { Markup } from '../../foundation/text/markup';
import { candles } from '../../market/candles';
import { ex } from '../../market/ex';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { getInstrumentQuote } from '../../market/archive/price-changes';
import { tv } from '../../market/shares/tv';
import { adjustChangeToPrice, getRealTimePriceFeed } from '../../market/ticks/real-time-price';
import type { Instrument, QuoteItem } from '../../market/types';
import { getAssetOrQuoteKey } from './tab-layouts';
import type { OpenInstrumentRequest } from './types';
import { formatUsd } from '../../foundation/text/money';

/**
 * A source of prices. Either `src` is "tv" and `sym` is a TradingView ticker, or `src` is an exchange and `sym` is its
 * symbol for a trading pair. For the average price of all exchanges, `src` is "aggregate".
 */
export interface MarketSymbol {
  src: string;
  sym: string;
}

export interface InstrumentInfo {
  key: string;
  /** The portfolio's asset, if the chart was opened for one. Otherwise `quote` is set. */
  asset?: Asset;
  quote?: QuoteItem;
  title: string;
  name: string;
  /** Renders the logo. Call this at each drawing, because the logo may have been loaded since. */
  coin(size?: 'sm' | 'xs'): Markup;
  market: MarketSymbol;
  inst: Instrument;
  fmt: ValueFormatter;
  avg: GetAveragePrice | null;
  /** The name of the data source and the instrument's symbol there, as the user sees them. */
  src: string;
}

const formatDollarPrice: ValueFormatter = (price, like) => formatUsd(price, false, like);

/** Whether an asset has a price chart. Archived assets, stablecoins and assets without a market have none. */
export function isChartableAsset(asset: Asset | null | undefined): asset is Asset {
  if (!asset || asset.archived || !hasMarketDependentPrice(asset)) return false;
  return engine.isTv(asset) || Boolean(asset.sym);
}

/**
 * Returns the source from which an instrument gets its prices. Returns null if there is no chart, for example for a
 * deleted asset or a bank's exchange rate.
 */
function findMarketSymbol({ a, q }: OpenInstrumentRequest): MarketSymbol | null {
  if (!a) {
    const src = q?.src || DEFAULT_EXCHANGE;
    return q?.sym && (src === 'tv' || ex.is(src)) ? { src, sym: q.sym } : null;
  }
  const asset = engine.asset(a);
  if (!isChartableAsset(asset)) return null;
  if (engine.isTv(asset)) return { src: 'tv', sym: asset.tv ?? '' };
  return { src: asset.source && ex.is(asset.source) ? asset.source : DEFAULT_EXCHANGE, sym: asset.sym ?? '' };
}

/** Returns the key that charts use for the instrument, or null if it has no chart. */
export function getChartInstrumentKey(cell: OpenInstrumentRequest): string | null {
  const market = findMarketSymbol(cell);
  const pair = market && ex.aggregateSymbol(market.src, market.sym);
  return pair ? `${AVERAGE_EXCHANGE}:${pair}` : market && `${market.src}:${market.sym}`;
}

type InstrumentDetails = Omit<InstrumentInfo, 'key' | 'market' | 'src'>;

function describeAsset(asset: Asset, { src, sym }: MarketSymbol): InstrumentDetails {
  return {
    asset,
    title: asset.ticker || asset.id,
    name: asset.name === asset.ticker ? '' : (asset.name ?? ''),
    coin: (size = 'sm') => renderAssetIcon(asset, size),
    inst: candles.instrument(src, sym),
    fmt: src === 'tv' ? (p, like) => tv.fmt({ p, cur: asset.cur || 'USD' }, asset.tvType, like) : formatDollarPrice,
    avg: isQuotedInDollars(asset) ? () => engine.avgPrice(asset.id) : null,
  };
}

function describeQuote(quote: QuoteItem): InstrumentDetails {
  const inst = getQuoteInstrument(quote);
  return {
    quote,
    title: getQuoteName(quote) || quote.sym,
    name: quote.sub2 ?? '',
    coin: (size) => logos.badge(quote, size),
    inst,
    fmt: quote.src === 'tv' ? (p, like) => formatQuotePrice(quote, p, like) : formatDollarPrice,
    avg: createAveragePriceGetter(inst),
  };
}

export function getInstrumentInfo(cell: OpenInstrumentRequest): InstrumentInfo | null {
  const market = findMarketSymbol(cell);
  if (!market) return null;
  const asset = cell.a ? engine.asset(cell.a) : null;
  const described = asset ? describeAsset(asset, market) : cell.q && describeQuote(cell.q);
  if (!described) return null;
  const source = market.src === 'tv' ? 'TradingView' : ex.name(described.inst.src);
  return { ...described, key: getAssetOrQuoteKey(cell), market, src: `${source} · ${market.sym}` };
}

/**
 * Returns the price and the day's change. If an open chart has received a newer price than the last poll, that price is
 * used.
 */
export function getNewestPriceTextAndChange(
  instrument: InstrumentInfo,
): ReturnType<typeof getInstrumentPriceTextAndChange> {
  const polledPrice = getInstrumentPriceTextAndChange(instrument);
  const now = getRealTimePriceFeed(instrument.inst).current;
  const last = getInstrumentQuote(instrument.inst)?.p;
  if (instrument.market.src === 'tv' || !now || !last) return polledPrice;
  return {
    text: instrument.fmt(now),
    ch: polledPrice.ch === null ? null : adjustChangeToPrice(now, polledPrice.ch, last),
  };
}

/** Returns the formatted price, or "—" if it is unknown, and the day's change as a fraction. */
export function getInstrumentPriceTextAndChange({ asset, quote, market }: InstrumentInfo): {
  text: string;
  ch: number | null;
} {
  if (quote) {
    const { p, text, ch } = getQuoteFigures(quote);
    return { text: p ? text : '—', ch };
  }
  if (market.src === 'tv') {
    const entry = state.tvq[market.sym];
    return { text: tv.fmt(entry, asset?.tvType), ch: entry?.ch ?? null };
  }
  const key = ex.marketKey(market.src, market.sym);
  const entry = state.quotes[key];
  const price = state.prices[asset?.id ?? '']?.p || entry?.p;
  return { text: price ? formatUsd(price) : '—', ch: getMarketChangeToday(key, entry) };
}
