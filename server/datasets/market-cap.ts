/** The market capitalisation of all coins, now and by day, and Bitcoin's share of it. */
import { getValueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { parseNumber, parseSecondsAsMs } from '../../src/market/exchanges/adapters/adapter';
import { createJsonBodyParser, requireValue, requireNonEmptyRows } from '../dataset-cache/data-source-reader';
import { mergeByDay, type DayValue, roundTo, toUtcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDatasetSpec, type SourceSite } from './market-dataset';

const CURRENT_URL = 'https://api.coingecko.com/api/v3/global';
const CURRENT_SITE: SourceSite = { name: 'CoinGecko', url: 'https://www.coingecko.com/en/charts' };
const HISTORY_URL = 'https://api.coinmarketcap.com/data-api/v4/global-metrics/quotes/historical?convertId=2781&range=';
const HISTORY_SITE: SourceSite = { name: 'CoinMarketCap', url: 'https://coinmarketcap.com/charts/' };

interface MarketCapHistory {
  /** The market capitalisation of all coins by day, in billions of dollars. */
  history: DayValue[];
  /** Bitcoin's share of the market capitalisation by day, in per cent. */
  dom: DayValue[];
}

interface MarketCapData extends MarketCapHistory {
  now: ReturnType<typeof parseCurrent>;
  source: SourceSite;
  histSource: SourceSite;
}

function parseCurrent(response: unknown) {
  const getNumber = (...path: string[]) => parseNumber(getValueAtPath(response, 'data', ...path)) ?? undefined;
  const getFraction = (...path: string[]) => {
    const percent = getNumber(...path);
    return percent === undefined ? undefined : percent / 100;
  };
  return {
    cap: requireValue(getNumber('total_market_cap', 'usd') || null),
    ch24: getFraction('market_cap_change_percentage_24h_usd'),
    vol: getNumber('total_volume', 'usd'),
    btcD: getFraction('market_cap_percentage', 'btc'),
    ethD: getFraction('market_cap_percentage', 'eth'),
    coins: getNumber('active_cryptocurrencies'),
  };
}

function parseHistory(response: unknown): MarketCapHistory {
  const points = arrayOrEmpty(getValueAtPath(response, 'data', 'points')).flatMap((point) => {
    const [t, cap] = [
      parseSecondsAsMs(getValueAtPath(point, 'timestamp')),
      parseNumber(getValueAtPath(point, 'marketCap')),
    ];
    return t && cap ? [{ day: toUtcDay(t), cap, bitcoin: parseNumber(getValueAtPath(point, 'btcValue')) }] : [];
  });
  return {
    history: requireNonEmptyRows(points).map(({ day, cap }) => [day, roundTo(cap / 1e9, 2)]),
    dom: points.flatMap(({ day, cap, bitcoin }) => (bitcoin ? [[day, roundTo((bitcoin / cap) * 100, 2)]] : [])),
  };
}

/**
 * Creates a market capitalisation history that contains only today's values. It is used when the history of the last
 * month can't be loaded. Values of the real history replace these values later, because its data source counts
 * different coins.
 */
function createTodayHistory({ cap, btcD }: MarketCapData['now']): MarketCapHistory {
  const day = toUtcDay(Date.now());
  return { history: [[day, roundTo(cap / 1e9, 2)]], dom: btcD ? [[day, roundTo(btcD * 100, 2)]] : [] };
}

export const marketCapDataset: MarketDatasetSpec<MarketCapData> = {
  id: 'mcap',
  intervalMs: UPDATE_INTERVAL_MS,
  async fetchData(reader, previous) {
    const now = await reader.fetchNow(CURRENT_URL, createJsonBodyParser(parseCurrent));
    const allTime = await reader.fetchOncePerDay(`${HISTORY_URL}all`, createJsonBodyParser(parseHistory));
    const month = await reader
      .fetchNow(`${HISTORY_URL}30d`, createJsonBodyParser(parseHistory))
      .catch(() => createTodayHistory(now));
    return {
      now,
      history: mergeByDay(previous?.history, allTime?.history, month.history),
      dom: mergeByDay(previous?.dom, allTime?.dom, month.dom),
      source: CURRENT_SITE,
      histSource: HISTORY_SITE,
    };
  },
  summary: ({ now: { cap, ch24, btcD } }) => ({ cap, ch24, btcD }),
};
