/** The hundred coins with the largest market capitalisation, from CoinMarketCap or CoinGecko. */
import { round } from '../../foundation/helpers';
import { net } from '../../foundation/net';
import { DIRECT_HOSTS } from '../../foundation/network/hosts';
import { QZ } from '../../foundation/qz';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { isRecord, isFiniteNumber } from '../../foundation/type-guards';
import { CoinSearchQuery } from '../exchanges/find-coins';
import { cacheMarketDataset, getCachedDataset } from './dataset-cache';
import type { TopCoin, TopCoinList } from './types';

export const TOP_COINS_MAX_AGE = 5 * MINUTE;
const LEAST_COINS = 10;
const LINE_POINTS = 56;

export const STABLECOIN_TICKERS: ReadonlySet<string> = new Set(
  'USDT USDC DAI FDUSD TUSD USDE USDS PYUSD USDD BUSD USD1 RLUSD USDX GUSD USDP FRAX EURC'.split(' '),
);

type CoinRecord = Record<string, unknown>;

function parseFigure(value: unknown, divisor = 1): number | null {
  const number = value == null || value === '' ? Number.NaN : Number(value) / divisor;
  return isFiniteNumber(number) ? number : null;
}

const readField = (value: unknown, key: string): unknown => (isRecord(value) ? value[key] : undefined);

function readRecords(value: unknown): CoinRecord[] {
  if (!Array.isArray(value)) throw new Error('no data');
  return value.filter(isRecord);
}

function readCoinName(coin: CoinRecord, rank: unknown): Pick<TopCoin, 'r' | 'n' | 's'> {
  return { r: parseFigure(rank) ?? 0, n: String(coin['name'] ?? ''), s: String(coin['symbol'] ?? '').toUpperCase() };
}

/** Reads CoinMarketCap's response. Throws if it contains no list of coins. */
export function parseCoinMarketCapResponse(answer: unknown): TopCoin[] {
  return readRecords(readField(readField(answer, 'data'), 'cryptoCurrencyList')).map((coin) => {
    const quotes = Array.isArray(coin['quotes']) ? readRecords(coin['quotes']) : [];
    const quote = quotes.find(({ name }) => name === 'USD') ?? quotes[0] ?? {};
    const id = parseFigure(coin['id']);
    return {
      ...readCoinName(coin, coin['cmcRank']),
      p: parseFigure(quote['price']),
      cap: parseFigure(quote['marketCap']),
      v: parseFigure(quote['volume24h']),
      c1: parseFigure(quote['percentChange1h'], 100),
      c24: parseFigure(quote['percentChange24h'], 100),
      c7: parseFigure(quote['percentChange7d'], 100),
      sup: parseFigure(coin['circulatingSupply']),
      logo: id ? `https://${DIRECT_HOSTS.cmcCoins}/static/img/coins/64x64/${id}.png` : '',
      sparkImg: id ? `https://${DIRECT_HOSTS.cmcLines}/generated/sparklines/web/7d/2781/${id}.svg` : '',
    };
  });
}

function reducePoints(prices: unknown): number[] {
  const line = Array.isArray(prices) ? prices.filter(isFiniteNumber) : [];
  if (line.length <= LINE_POINTS) return line;
  const stride = (line.length - 1) / (LINE_POINTS - 1);
  return Array.from({ length: LINE_POINTS }, (_, i) => round(line[Math.round(i * stride)] ?? 0, 8));
}

/** Reads CoinGecko's response. Throws if it isn't a list. */
export function parseCoinGeckoResponse(answer: unknown): TopCoin[] {
  return readRecords(answer).map((coin) => ({
    ...readCoinName(coin, coin['market_cap_rank']),
    p: parseFigure(coin['current_price']),
    cap: parseFigure(coin['market_cap']),
    v: parseFigure(coin['total_volume']),
    c1: parseFigure(coin['price_change_percentage_1h_in_currency'], 100),
    c24: parseFigure(coin['price_change_percentage_24h_in_currency'] ?? coin['price_change_percentage_24h'], 100),
    c7: parseFigure(coin['price_change_percentage_7d_in_currency'], 100),
    sup: parseFigure(coin['circulating_supply']),
    logo: String(coin['image']).startsWith('https://') ? String(coin['image']) : '',
    spark: reducePoints(readField(coin['sparkline_in_7d'], 'price')),
  }));
}

/**
 * Returns the hundred largest coins by market capitalisation and numbers their ranks. Coins without a valid ticker,
 * price or capitalisation are left out.
 */
export function selectAndRankTopCoins(rows: readonly TopCoin[]): TopCoin[] {
  return rows
    .filter(({ s, p, cap }) => /^[A-Z0-9.$-]{1,15}$/.test(s) && (p ?? 0) > 0 && (cap ?? 0) > 0)
    .toSorted((a, b) => (b.cap ?? 0) - (a.cap ?? 0))
    .slice(0, 100)
    .map((row, i) => ({ ...row, r: i + 1 }));
}

const CMC = `https://${DIRECT_HOSTS.cmc}/data-api/v3/cryptocurrency/listing?start=1&limit=100&sortBy=market_cap&sortType=desc&convert=USD&cryptoType=all&tagType=all&audited=false`;
const GECKO = `https://${DIRECT_HOSTS.gecko}/api/v3/coins/markets?vs_currency=usd&order=market_cap_desc&per_page=100&page=1&sparkline=true&price_change_percentage=1h,24h,7d`;

const TIMEOUT_MS = 15_000;

/** The path to CoinGecko's list of coins on a server with simulated market data. A live server refuses it. */
const SIMULATED = `/relay?u=${encodeURIComponent(GECKO)}`;

async function storeTopCoins(
  src: string,
  request: unknown,
  parse: (answer: unknown) => TopCoin[],
): Promise<TopCoinList> {
  const rows = selectAndRankTopCoins(parse(await request));
  if (rows.length < LEAST_COINS) throw new Error('no data');
  return cacheMarketDataset('top100', { at: Date.now(), src, rows });
}

/**
 * Returns the coins with the largest market capitalisation, at most a hundred. A recent stored list is used unless
 * `force` is set. Fails if no source returns a usable list and none is stored.
 */
export async function loadTopCoins(force = false): Promise<TopCoinList> {
  const known = getCachedDataset('top100');
  if (!force && known && !isOlderThan(known.at, TOP_COINS_MAX_AGE)) return known;
  try {
    return await storeTopCoins('CoinMarketCap', net.json(CMC, TIMEOUT_MS), parseCoinMarketCapResponse).catch(() =>
      storeTopCoins('CoinGecko', net.json(GECKO, TIMEOUT_MS), parseCoinGeckoResponse),
    );
  } catch (error) {
    const simulatedAnswer = QZ.server?.request('GET', SIMULATED, null, { timeout: TIMEOUT_MS });
    const last = await storeTopCoins('CoinGecko', simulatedAnswer, parseCoinGeckoResponse).catch(() =>
      getCachedDataset('top100'),
    );
    if (last) return last;
    throw error;
  }
}

/**
 * Finds coins by the beginning of their ticker, a part of their name, a common other name, or their rank. An empty text
 * finds all coins.
 */
export function findTopCoins(rows: readonly TopCoin[], typed: string): TopCoin[] {
  const words = normalizeForSearch(typed.trim());
  const rank = Number(/^#?(\d{1,3})$/.exec(words)?.[1]);
  const coins = new CoinSearchQuery(typed);
  return rows.filter(
    ({ r, n, s }) => r === rank || !words || normalizeForSearch(n).includes(words) || coins.matchesTicker(s),
  );
}
