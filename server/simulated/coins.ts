/** The coins of the simulated exchanges: the pairs that each exchange lists, and their prices. */
import {
  EXCHANGE_LIST,
  type ExchangeId,
  getExchangePairSymbol,
  isTokenizedShare,
} from '../../src/market/exchanges/exchanges';
import { findRenamedCoin, getTickerAt } from '../../src/market/exchanges/renamed-coins';
import { getCrossRateCandle } from './currencies';
import { type Bar, PriceGenerator } from './price-generator';
import { createSeededRandomSource } from './random';

type Coin = readonly [base: string, price: number, swing: number, turnover: number, listed: number];

/**
 * Each coin's price in dollars, typical daily change, daily trading volume on one exchange in dollars, and year of the
 * first trade.
 */
const COINS: readonly Coin[] = [
  ['BTC', 92_000, 0.024, 2.4e9, 2013],
  ['ETH', 3_300, 0.032, 1.3e9, 2016],
  ['BNB', 840, 0.028, 2.2e8, 2018],
  ['SOL', 160, 0.042, 5e8, 2020],
  ['XRP', 2.2, 0.04, 4.2e8, 2017],
  ['DOGE', 0.17, 0.048, 2.1e8, 2019],
  ['ADA', 0.55, 0.041, 1.1e8, 2018],
  ['TRX', 0.29, 0.022, 9e7, 2018],
  ['TON', 2.1, 0.036, 4e7, 2021],
  ['AVAX', 17, 0.044, 8e7, 2020],
  ['LINK', 15, 0.041, 9e7, 2019],
  ['DOT', 2.8, 0.04, 4e7, 2020],
  ['LTC', 92, 0.034, 7e7, 2017],
  ['BCH', 540, 0.035, 4e7, 2018],
  ['XLM', 0.26, 0.039, 3e7, 2018],
  ['ATOM', 2.9, 0.04, 2e7, 2019],
  ['UNI', 6.6, 0.045, 3e7, 2020],
  ['NEAR', 2.0, 0.047, 4e7, 2020],
  ['APT', 2.7, 0.047, 3e7, 2022],
  ['ARB', 0.26, 0.05, 3e7, 2023],
  ['OP', 0.36, 0.051, 2e7, 2022],
  ['SUI', 1.9, 0.052, 1.6e8, 2023],
  ['SEI', 0.16, 0.052, 2e7, 2023],
  ['TIA', 0.9, 0.055, 2e7, 2023],
  ['INJ', 6.4, 0.05, 1.5e7, 2021],
  ['FIL', 1.7, 0.045, 2e7, 2020],
  ['AAVE', 190, 0.046, 3e7, 2020],
  ['ETC', 14.5, 0.037, 2e7, 2018],
  ['HBAR', 0.14, 0.046, 3e7, 2019],
  ['ICP', 4.2, 0.046, 2e7, 2021],
  ['RENDER', 2.3, 0.052, 1e7, 2021],
  ['FET', 0.28, 0.056, 2e7, 2019],
  ['ONDO', 0.5, 0.051, 2e7, 2024],
  ['ENA', 0.28, 0.062, 4e7, 2024],
  ['PEPE', 0.0000052, 0.06, 9e7, 2023],
  ['SHIB', 0.0000088, 0.045, 6e7, 2021],
  ['BONK', 0.000012, 0.062, 2e7, 2023],
  ['WIF', 0.42, 0.066, 2e7, 2024],
  ['FLOKI', 0.000055, 0.06, 1e7, 2021],
  ['WLD', 0.7, 0.057, 3e7, 2023],
  ['JUP', 0.24, 0.052, 1e7, 2024],
  ['PYTH', 0.08, 0.055, 8e6, 2023],
  ['STX', 0.4, 0.049, 8e6, 2019],
  ['IMX', 0.32, 0.05, 7e6, 2021],
  ['GRT', 0.05, 0.046, 6e6, 2020],
  ['LDO', 0.72, 0.052, 9e6, 2021],
  ['CRV', 0.46, 0.051, 1.5e7, 2020],
  ['MKR', 1_500, 0.04, 8e6, 2019],
  ['SAND', 0.17, 0.048, 1e7, 2020],
  ['MANA', 0.18, 0.047, 6e6, 2019],
  ['AXS', 1.1, 0.05, 7e6, 2020],
  ['GALA', 0.0085, 0.052, 1e7, 2021],
  ['CHZ', 0.033, 0.046, 7e6, 2019],
  ['ALGO', 0.14, 0.043, 1e7, 2019],
  ['VET', 0.013, 0.042, 7e6, 2019],
  ['XTZ', 0.56, 0.04, 6e6, 2019],
  ['EOS', 0.3, 0.042, 6e6, 2018],
  ['KAS', 0.05, 0.048, 8e6, 2022],
  ['TAO', 290, 0.054, 3e7, 2023],
  ['HYPE', 33, 0.055, 9e7, 2024],
  ['XMR', 400, 0.03, 2e7, 2017],
  ['ZEC', 430, 0.07, 9e7, 2017],
  ['DASH', 52, 0.05, 1e7, 2017],
  ['LUNC', 0.00004, 0.056, 8e6, 2022],
  ['LUNA', 0.09, 0.05, 5e6, 2022],
  ['ORDI', 4.4, 0.06, 9e6, 2023],
  ['NOT', 0.0006, 0.06, 8e6, 2024],
  ['DOGS', 0.00005, 0.058, 4e6, 2024],
  ['POL', 0.13, 0.045, 2e7, 2024],
  ['CAKE', 2.2, 0.048, 1e7, 2021],
  ['RAY', 1.1, 0.058, 1e7, 2021],
  ['MX', 2.1, 0.018, 9e6, 2018],
  ['OKB', 110, 0.035, 2e7, 2019],
  ['BGB', 3.6, 0.026, 1e7, 2021],
  ['KCS', 11, 0.02, 3e6, 2018],
  ['GOLD(XAUT)', 4_300, 0.009, 9e6, 2020],
  ['PAXG', 4_310, 0.009, 9e6, 2020],
  ['TSLAON', 450, 0.034, 2e6, 2025],
  ['NVDAON', 185, 0.026, 3e6, 2025],
  ['AAPLON', 270, 0.014, 1e6, 2025],
  ['MSFTON', 480, 0.012, 8e5, 2025],
  ['GOOGLON', 310, 0.017, 9e5, 2025],
  ['SPYON', 680, 0.008, 1e6, 2025],
  ['XEM', 0.0016, 0.05, 1e6, 2018],
  ['WAVES', 1.1, 0.05, 2e6, 2018],
];

/** Stablecoins, coins with the price of a euro, and a former stablecoin that lost its value. */
const STABLE: readonly Coin[] = [
  ['USDC', 1, 0.0002, 4e8, 2018],
  ['DAI', 1, 0.0004, 2e7, 2019],
  ['FDUSD', 0.999, 0.0004, 1e8, 2023],
  ['TUSD', 0.998, 0.0008, 5e6, 2019],
  ['USDE', 0.999, 0.0005, 3e7, 2024],
  ['EUR', 1.17, 0.004, 1e7, 2019],
  ['EURC', 1.17, 0.004, 3e6, 2023],
  ['USTC', 0.0072, 0.045, 2e6, 2021],
];

/** Coins whose trading on an exchange has ended, by exchange. The exchange still lists them with their last price. */
const CLOSED_PAIRS: Readonly<Partial<Record<string, readonly string[]>>> = {
  binance: ['EOS', 'XEM', 'WAVES'],
  gate: ['WAVES'],
  htx: ['XEM', 'WAVES'],
};
const CLOSED_AT = Date.UTC(2025, 5, 17);
/** Coins that no exchange trades any more. Only the exchanges in `CLOSED_PAIRS` still list them. */
const DELISTED_COINS = ['XEM', 'WAVES'];

const ON_EVERY_EXCHANGE = 22;
const COINS_WITH_USDC_PAIR = ['BTC', 'ETH', 'SOL', 'XRP'];
/**
 * A ticker that stands for a different coin on the exchange `ex` than on other exchanges. The app has to leave `ex` out
 * of the coin's average price. `factor` is how many times higher the price on `ex` is.
 */
const NAMESAKE = { ex: 'bitget', base: 'LUNA', factor: 2.6 };

export interface Pair {
  base: string;
  quote: 'USDT' | 'USDC';
  /** The pair's symbol in the exchange's own format. */
  sym: string;
  listed: number;
  /** When trading in the pair ended; undefined while it is still traded. */
  closed?: number;
  bar(from: number, to: number): Bar;
  at(time: number): number;
}

export type PriceSeries = Pick<PriceGenerator, 'bar' | 'at'>;

interface TradedCoin {
  path: PriceSeries;
  coin: Coin;
  /** The approximate share of exchanges that list the coin, from 0 to 1. */
  reach: number;
}

/** The price in dollars of coins that represent one euro. It follows the exchange rate of the euro. */
const EURO_PRICE: PriceSeries = {
  bar: (from, to) => getCrossRateCandle('EUR', 'USD', from, to) ?? { o: 1, h: 1, l: 1, c: 1, v: 0 },
  at: (time) => EURO_PRICE.bar(time, time + 1000).o,
};

const tradedCoins: readonly TradedCoin[] = [
  ...COINS.map((coin, rank) => ({
    coin,
    reach: rank < ON_EVERY_EXCHANGE ? 1 : isTokenizedShare(coin[0]) ? 0.35 : 0.75,
  })),
  ...STABLE.map((coin) => ({ coin, reach: 0.8 })),
].map(({ coin, reach }) => {
  const [base, price, swing, turnover] = coin;
  const isStable = swing < 0.01;
  const behaviour = {
    price,
    swing,
    turnover,
    growth: isStable || isTokenizedShare(base) ? 0 : 0.15,
    follows: isStable ? 0 : 0.72,
    memory: isStable ? 4 : 220,
  };
  return { coin, reach, path: base.startsWith('EUR') ? EURO_PRICE : new PriceGenerator(base, behaviour) };
});

function scalePrices(path: PriceSeries, factor: number, share: number): Pick<Pair, 'bar' | 'at'> {
  return {
    bar(from, to) {
      const { o, h, l, c, v } = path.bar(from, to);
      return { o: o * factor, h: h * factor, l: l * factor, c: c * factor, v: v * share };
    },
    at: (time) => path.at(time) * factor,
  };
}

/** Keeps the price constant after the pair's last trade. */
function freezePriceAfter(closed: number, { bar, at }: Pick<Pair, 'bar' | 'at'>): Pick<Pair, 'bar' | 'at' | 'closed'> {
  return {
    closed,
    at: (time) => at(Math.min(time, closed)),
    bar(from, to) {
      if (from < closed) return bar(from, Math.min(to, closed));
      const last = at(closed);
      return { o: last, h: last, l: last, c: last, v: 0 };
    },
  };
}

function createPairs(exchange: ExchangeId): Pair[] {
  return tradedCoins.flatMap(({ coin: [base, , , , year], path, reach }) => {
    const closed = CLOSED_PAIRS[exchange]?.includes(base);
    if (DELISTED_COINS.includes(base) && !closed) return [];
    const random = createSeededRandomSource(`${exchange}/${base}`);
    // MEXC lists every coin that is still traded. Each other exchange lists a random selection, and always the coins
    // whose pairs it has closed.
    if (random() > (exchange === 'mexc' || closed ? 1 : reach)) return [];
    const namesake = exchange === NAMESAKE.ex && base === NAMESAKE.base ? NAMESAKE.factor : 1;
    // The prices of exchanges differ slightly.
    const factor = namesake * (1 + (random() - 0.5) * 0.0012);
    const share = 0.3 + random();
    const listed = Date.UTC(year, Math.floor(random() * 5), 1 + Math.floor(random() * 28));
    const renamedAt = findRenamedCoin(base)?.at;
    return (COINS_WITH_USDC_PAIR.includes(base) ? (['USDT', 'USDC'] as const) : (['USDT'] as const)).flatMap(
      (quote) => {
        const prices = scalePrices(path, factor, quote === 'USDT' ? share : share / 12);
        const createPair = (firstTrade: number, lastTrade?: number): Pair => {
          const ticker = getTickerAt(base, firstTrade, exchange);
          return {
            base: ticker,
            quote,
            sym: getExchangePairSymbol(exchange, ticker, quote),
            listed: firstTrade,
            ...(lastTrade ? freezePriceAfter(lastTrade, prices) : prices),
          };
        };
        const closedAt = closed ? CLOSED_AT : undefined;
        return renamedAt
          ? [createPair(listed, renamedAt), createPair(renamedAt, closedAt)]
          : [createPair(listed, closedAt)];
      },
    );
  });
}

const PAIRS: ReadonlyMap<string, readonly Pair[]> = new Map(
  EXCHANGE_LIST.map(([exchange]) => [exchange, createPairs(exchange)]),
);

export function listPairsOnExchange(exchange: string): readonly Pair[] {
  return PAIRS.get(exchange) ?? [];
}

export function findPairOnExchange(exchange: string, symbol: string | null): Pair | undefined {
  return listPairsOnExchange(exchange).find(({ sym }) => sym === symbol);
}

/** The coin's price independent of any exchange. */
export function getCoinPriceSeries(base: string): PriceSeries {
  const found = tradedCoins.find(({ coin }) => coin[0] === base);
  if (!found) throw new Error(`The simulated market has no ${base}`);
  return found.path;
}

export interface FuturesMarket {
  base: string;
  path: PriceSeries;
  /** The daily trading volume in dollars. */
  turnover: number;
}

export const COINS_WITH_FUTURES: readonly FuturesMarket[] = tradedCoins
  .filter(({ coin: [base, , swing] }) => swing > 0.01 && !isTokenizedShare(base) && !DELISTED_COINS.includes(base))
  .map(({ coin: [base, , , turnover], path }) => ({ base: getTickerAt(base), path, turnover }));
