/**
 * Simulates websites with figures of the whole crypto market: its capitalisation, the fear and greed index, and the
 * total flows of Bitcoin ETFs.
 */
import { DAY, HOUR, SECOND, WEEK } from '../../../src/foundation/time/durations';
import { COINS_WITH_FUTURES, getCoinPriceSeries } from '../coins';
import { createJsonResponse, parseQueryNumber, type SimulatedService } from '../service';
import { PriceGenerator } from '../price-generator';
import { createSeededRandomSource } from '../random';
import { generateEtfFlows } from './funds';

const FIRST_MARKET_CAP_DAY = Date.UTC(2013, 3, 29);
const FIRST_INDEX_DAY = Date.UTC(2018, 1, 1);
const BITCOIN_SUPPLY = 19.9e6;
const ETHER_SHARE = 0.11;
const ZONES = [
  [25, 'Extreme Fear'],
  [46, 'Fear'],
  [54, 'Neutral'],
  [75, 'Greed'],
  [100, 'Extreme Greed'],
] as const;

/** The market capitalisation of all coins except Bitcoin, as a multiple of Bitcoin's. */
const otherCoins = new PriceGenerator('other coins', { price: 0.72, swing: 0.009, follows: 0.3, memory: 300 });

/** All midnights (UTC) from `from` to `now`, oldest first. */
function listMidnights(from: number, now: number): number[] {
  const first = Math.ceil(from / DAY);
  return Array.from({ length: Math.floor(now / DAY) - first + 1 }, (_, day) => (first + day) * DAY);
}

/**
 * The market capitalisation of Bitcoin and of all coins. For a midnight (UTC), the price is taken from the day's
 * candle, because calculating the price of a single second takes longer.
 */
function getMarketCap(t: number): { bitcoin: number; all: number } {
  const [price = 0, rest = 0] = [getCoinPriceSeries('BTC'), otherCoins].map((path) =>
    t % DAY ? path.at(t) : path.bar(t, t + DAY).o,
  );
  return { bitcoin: price * BITCOIN_SUPPLY, all: price * BITCOIN_SUPPLY * (1 + rest) };
}

/** The largest coins. Except for Bitcoin and Ether, the capitalisation of each is derived from its trading volume. */
function listLargestCoins(now: number) {
  const { all, bitcoin } = getMarketCap(now);
  const supplyOf = (base: string, turnover: number, price: number): number => {
    if (base === 'BTC') return BITCOIN_SUPPLY;
    return (base === 'ETH' ? all * ETHER_SHARE : (bitcoin * turnover) / 1e10) / price;
  };
  return COINS_WITH_FUTURES.map(({ base, path, turnover }) => {
    const price = path.at(now);
    const supply = supplyOf(base, turnover, price);
    const change = (span: number) => (price / path.at(now - span) - 1) * 100;
    return {
      symbol: base.toLowerCase(),
      name: base,
      current_price: price,
      market_cap: price * supply,
      total_volume: path.bar(now - DAY, now).v * price * 12,
      circulating_supply: supply,
      price_change_percentage_1h_in_currency: change(HOUR),
      price_change_percentage_24h_in_currency: change(DAY),
      price_change_percentage_7d_in_currency: change(WEEK),
      sparkline_in_7d: { price: Array.from({ length: 29 }, (_, i) => path.at(now - WEEK + i * 6 * HOUR)) },
    };
  });
}

export const coinGecko: SimulatedService = ({ path, now }) => {
  if (path === '/api/v3/coins/markets') return createJsonResponse(listLargestCoins(now));
  if (path !== '/api/v3/global') return undefined;
  const { all, bitcoin } = getMarketCap(now);
  return createJsonResponse({
    data: {
      active_cryptocurrencies: 18_000 + (Math.floor(now / DAY) % 900),
      total_market_cap: { usd: all },
      total_volume: { usd: getCoinPriceSeries('BTC').bar(now - DAY, now).v * (bitcoin / BITCOIN_SUPPLY) * 45 },
      market_cap_percentage: { btc: (bitcoin / all) * 100, eth: ETHER_SHARE * 100 },
      market_cap_change_percentage_24h_usd: (all / getMarketCap(now - DAY).all - 1) * 100,
      updated_at: Math.floor(now / SECOND),
    },
  });
};

export const coinMarketCap: SimulatedService = ({ path, query, now }) => {
  const from = query.get('range') === 'all' ? FIRST_MARKET_CAP_DAY : now - 30 * DAY;
  const status = { error_code: '0', error_message: 'SUCCESS' };
  if (path === '/data-api/v4/global-metrics/quotes/historical') {
    const points = [...listMidnights(from, now), now].map((t) => {
      const { all, bitcoin } = getMarketCap(t);
      return { marketCap: all, btcValue: bitcoin, timestamp: String(Math.floor(t / SECOND)) };
    });
    return createJsonResponse({ data: { points }, status });
  }
  if (path !== '/data-api/v3/etf/overview/netflow/chart') return undefined;
  const points = generateEtfFlows(now)
    .filter(({ t }) => t >= from)
    .map(({ t, total }) => ({ value: total * 1.2e6, btcValue: total * 1e6, timestamp: String(t) }));
  return createJsonResponse({ data: { points, aggregation: 'daily' }, status });
};

/** Returns a number from 0 to 100. It is higher the more Bitcoin's price has risen in the last month. */
function getFearAndGreedIndex(t: number): number {
  const month = Math.log(getMarketCap(t).bitcoin / getMarketCap(t - 30 * DAY).bitcoin);
  return Math.round(50 + 40 * Math.tanh(month * 5) + 8 * (createSeededRandomSource(`mood/${t}`)() - 0.5));
}

export const fearAndGreedSite: SimulatedService = ({ path, query, now }) => {
  if (path !== '/fng/') return undefined;
  const days = listMidnights(FIRST_INDEX_DAY, now).toReversed();
  const data = days.slice(0, (parseQueryNumber(query.get('limit')) ?? 1) || undefined).map((t, place) => {
    const value = getFearAndGreedIndex(t);
    return {
      value: String(value),
      value_classification: ZONES.find(([upTo]) => value <= upTo)?.[1],
      timestamp: String(t / SECOND),
      ...(place === 0 && { time_until_update: String(Math.round((t + DAY - now) / SECOND)) }),
    };
  });
  return createJsonResponse({ name: 'Fear and Greed Index', data, metadata: { error: null } });
};
