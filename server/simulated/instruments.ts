/** The shares, indices, commodities, futures and currency pairs of the simulated TradingView and Yahoo Finance. */
import { getCoinPriceSeries } from './coins';
import { getCrossRateCandle } from './currencies';
import { FUTURES_LISTINGS, COMMODITIES, type IndexListing, INDICES } from './indices';
import { type Bar, type PriceBehaviour, PriceGenerator } from './price-generator';
import { type TradingHours, TRADING_HOURS, getLatestTradingSessions } from './trading-hours';

export interface Instrument {
  /** All TradingView symbols of the instrument, the most common one first. */
  tickers: readonly string[];
  yahoo?: string;
  name: string;
  type: string;
  specs: readonly string[];
  /** The instrument's market in TradingView's screener, such as "america", "cfd" or "futures". */
  market: string;
  currency: string;
  country: string;
  logo?: string;
  hours: TradingHours;
  /** A share split: when it took place, and how many shares one share became. */
  split?: { at: number; ratio: number };
  bar(from: number, to: number): Bar | null;
}

const SPLITS: Readonly<Record<string, Instrument['split']>> = {
  'NASDAQ:NFLX': { at: Date.UTC(2026, 10, 16), ratio: 10 },
};

type Share = readonly [ticker: string, name: string, price: number, swing: number, logo: string];

const USA: readonly Share[] = [
  ['NASDAQ:AAPL', 'Apple Inc.', 272, 0.014, 'apple'],
  ['NASDAQ:MSFT', 'Microsoft Corporation', 485, 0.012, 'microsoft'],
  ['NASDAQ:NVDA', 'NVIDIA Corporation', 187, 0.024, 'nvidia'],
  ['NASDAQ:AMZN', 'Amazon.com, Inc.', 231, 0.017, 'amazon'],
  ['NASDAQ:GOOGL', 'Alphabet Inc. (Google) Class A', 312, 0.016, 'alphabet'],
  ['NASDAQ:META', 'Meta Platforms, Inc.', 660, 0.019, 'meta-platforms'],
  ['NASDAQ:TSLA', 'Tesla, Inc.', 455, 0.033, 'tesla'],
  ['NASDAQ:NFLX', 'Netflix, Inc.', 94, 0.019, 'netflix'],
  ['NASDAQ:AMD', 'Advanced Micro Devices, Inc.', 214, 0.029, 'advanced-micro-devices'],
  ['NASDAQ:INTC', 'Intel Corporation', 37, 0.028, 'intel'],
  ['NASDAQ:AVGO', 'Broadcom Inc.', 349, 0.025, 'broadcom'],
  ['NASDAQ:COIN', 'Coinbase Global, Inc.', 236, 0.04, 'coinbase'],
  ['NASDAQ:MSTR', 'Strategy Inc', 157, 0.045, 'microstrategy'],
  ['NASDAQ:PLTR', 'Palantir Technologies Inc.', 180, 0.034, 'palantir'],
  ['NYSE:ORCL', 'Oracle Corporation', 197, 0.026, 'oracle'],
  ['NYSE:JPM', 'JP Morgan Chase & Co.', 322, 0.012, 'jpmorgan-chase'],
  ['NYSE:V', 'Visa Inc.', 352, 0.01, 'visa'],
  ['NYSE:KO', 'Coca-Cola Company (The)', 70, 0.008, 'coca-cola'],
  ['NYSE:DIS', 'Walt Disney Company (The)', 114, 0.014, 'walt-disney'],
  ['NYSE:BA', 'Boeing Company (The)', 217, 0.019, 'boeing'],
  ['NYSE:XOM', 'Exxon Mobil Corporation', 120, 0.013, 'exxon'],
  ['AMEX:SPY', 'SPDR S&P 500 ETF TRUST', 688, 0.008, 'spdr-sandp500-etf-tr'],
];

const RUSSIA: readonly Share[] = [
  ['MOEX:SBER', 'Сбербанк', 301, 0.012, 'sberbank'],
  ['MOEX:GAZP', 'Газпром', 125, 0.014, 'gazprom'],
  ['MOEX:LKOH', 'ЛУКОЙЛ', 5_860, 0.013, 'lukoil'],
  ['MOEX:YDEX', 'Яндекс', 4_480, 0.016, 'yandex'],
  ['MOEX:ROSN', 'Роснефть', 406, 0.013, 'rosneft'],
  ['MOEX:T', 'Т-Технологии', 3_200, 0.016, 't-technologies'],
];

/** British shares, with prices in pence. */
const BRITAIN: readonly Share[] = [
  ['LSE:SHEL', 'Shell Plc', 2_720, 0.013, 'shell'],
  ['LSE:HSBA', 'HSBC Holdings Plc', 1_150, 0.013, 'hsbc'],
];

const GERMANY: readonly Share[] = [
  ['XETR:SAP', 'SAP SE', 208, 0.015, 'sap'],
  ['XETR:SIE', 'Siemens AG', 238, 0.014, 'siemens'],
];

const SCREENER_MARKETS: Readonly<Record<string, string>> = { US: 'america', RU: 'russia', GB: 'uk', DE: 'germany' };

function createShares(
  list: readonly Share[],
  hours: TradingHours,
  country: string,
  currency: string,
  suffix: string | null = '',
): Instrument[] {
  return list.map(([ticker, name, price, swing, logo]) => ({
    tickers: [ticker],
    ...(suffix !== null && { yahoo: `${ticker.slice(ticker.indexOf(':') + 1)}${suffix}` }),
    name,
    type: ticker.startsWith('AMEX') ? 'fund' : 'stock',
    specs: ticker.startsWith('AMEX') ? ['etf'] : ['common'],
    market: SCREENER_MARKETS[country] ?? 'global',
    currency,
    country,
    logo,
    hours,
    ...(SPLITS[ticker] && { split: SPLITS[ticker] }),
    ...createPriceSource(ticker, { price, swing, growth: 0.08, turnover: 4e9, follows: 0.5 }),
  }));
}

function createPriceSource(name: string, behaviour: PriceBehaviour): Pick<Instrument, 'bar'> {
  const path = new PriceGenerator(name, behaviour, 'shares');
  return { bar: (from, to) => path.bar(from, to) };
}

function createIndices(list: readonly IndexListing[], type: string): Instrument[] {
  return list.map(([tickers, yahoo, name, price, swing, hours, country, currency, logo]) => ({
    tickers: tickers.split(' '),
    ...(yahoo && { yahoo }),
    name,
    type,
    specs: [],
    market: 'cfd',
    currency,
    country,
    logo,
    hours,
    ...createPriceSource(yahoo || tickers, {
      price,
      swing,
      growth: yahoo === '^VIX' ? 0 : 0.07,
      turnover: 2e9,
      follows: 0.6,
      memory: yahoo === '^VIX' ? 12 : 300,
    }),
  }));
}

const INDICES_AND_COMMODITIES: readonly Instrument[] = [
  ...createIndices(INDICES, 'index'),
  ...createIndices(COMMODITIES, 'commodity'),
];

/** Creates the simulated futures. Each has the same price as its underlying asset. */
function createFutures(): Instrument[] {
  return FUTURES_LISTINGS.map(([ticker, yahoo, name, of, logo]) => {
    const underlying = INDICES_AND_COMMODITIES.find((one) => one.yahoo === of) ?? getCoinPriceSeries(of);
    return {
      tickers: [ticker],
      ...(yahoo && { yahoo }),
      name,
      type: 'futures',
      specs: [],
      market: 'futures',
      currency: 'USD',
      country: 'US',
      logo,
      hours: TRADING_HOURS.weekdays,
      bar: (from, to) => underlying.bar(from, to),
    };
  });
}

const TETHER: Instrument = {
  tickers: ['KRAKEN:USDTUSD', 'COINBASE:USDTUSD', 'BITSTAMP:USDTUSD'],
  yahoo: 'USDT-USD',
  name: 'Tether / U.S. Dollar',
  type: 'spot',
  specs: ['crypto'],
  market: 'crypto',
  currency: 'USD',
  country: '',
  logo: 'crypto/XTVCUSDT',
  hours: TRADING_HOURS.always,
  ...createPriceSource('USDT', { price: 0.9995, swing: 0.0003, turnover: 2e8, follows: 0, memory: 4 }),
};

export const INSTRUMENTS: readonly Instrument[] = [
  ...createShares(USA, TRADING_HOURS.usa, 'US', 'USD'),
  // Yahoo Finance no longer has shares from Moscow.
  ...createShares(RUSSIA, TRADING_HOURS.russia, 'RU', 'RUB', null),
  ...createShares(BRITAIN, TRADING_HOURS.europe, 'GB', 'GBX', '.L'),
  ...createShares(GERMANY, TRADING_HOURS.europe, 'DE', 'EUR', '.DE'),
  ...INDICES_AND_COMMODITIES,
  ...createFutures(),
  TETHER,
];

/**
 * Creates the instrument for a pair of currencies, such as "FX_IDC:USDRUB" or "FX:EURUSD". Returns undefined for other
 * tickers and for unknown currencies.
 */
function createCurrencyPair(ticker: string): Instrument | undefined {
  const [, base, quote] = /^(?:FX|FX_IDC|OANDA):([A-Z]{3})([A-Z]{3})$/.exec(ticker) ?? [];
  if (!base || !quote || !getCrossRateCandle(base, quote, 0, 1)) return undefined;
  return {
    tickers: [ticker],
    name: `${base} / ${quote}`,
    type: 'forex',
    specs: [],
    market: 'forex',
    currency: quote,
    country: '',
    logo: `country/${base.slice(0, 2)}`,
    hours: TRADING_HOURS.weekdays,
    bar: (from, to) => getCrossRateCandle(base, quote, from, to),
  };
}

export function findInstrumentByTicker(ticker: string): Instrument | undefined {
  return INSTRUMENTS.find(({ tickers }) => tickers.includes(ticker)) ?? createCurrencyPair(ticker);
}

/**
 * Finds an instrument by its symbol on Yahoo Finance, such as "AAPL", "^GSPC", or "RUB=X" for the price of a dollar in
 * rubles.
 */
export function findInstrumentByYahooSymbol(symbol: string): Instrument | undefined {
  const [, base = 'USD', quote] = /^([A-Z]{3})?([A-Z]{3})=X$/.exec(symbol) ?? [];
  return quote ? createCurrencyPair(`FX:${base}${quote}`) : INSTRUMENTS.find(({ yahoo }) => yahoo === symbol);
}

/**
 * Returns the instrument as it was quoted at the time `now`. Before a share's split, its prices are given per old
 * share. Afterwards they are given per new share, for the whole history.
 */
export function getInstrumentBeforeFutureSplit(instrument: Instrument, now: number): Instrument {
  const { split } = instrument;
  if (!split || now >= split.at) return instrument;
  const adjustBar = (bar: Bar): Bar => {
    const [o, h, l, c] = [bar.o, bar.h, bar.l, bar.c].map((p) => p * split.ratio) as [number, number, number, number];
    return { o, h, l, c, v: bar.v / split.ratio };
  };
  return {
    ...instrument,
    bar(from, to) {
      const bar = instrument.bar(from, to);
      return bar && adjustBar(bar);
    },
  };
}

export interface InstrumentQuote extends Bar {
  /** The close of the previous session. */
  before: number;
  at: number;
}

/**
 * The quote of the current session, or of the last one if the market is closed. Null if the instrument has no price at
 * that time.
 */
export function getInstrumentQuote(instrument: Instrument, now: number): InstrumentQuote | null {
  const { last, before } = getLatestTradingSessions(instrument.hours, now);
  const at = Math.min(now, last.end);
  const { bar } = getInstrumentBeforeFutureSplit(instrument, now);
  const today = bar(last.start, at);
  const closed = bar(before.end - 1000, before.end);
  return today && closed && { ...today, before: closed.c, at };
}
