/** The market capitalisation of all coins, now and by day, and Bitcoin's share of it. */
import { valueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { num, seconds } from '../../src/market/exchanges/adapters/adapter';
import { parseJsonWith, requireValue, requireRows } from '../gathering/source-reader';
import { byDay, type DayValue, rounded, utcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDocument, type SourceSite } from './document';

const NOW = 'https://api.coingecko.com/api/v3/global';
const NOW_SITE: SourceSite = { name: 'CoinGecko', url: 'https://www.coingecko.com/en/charts' };
const HISTORY = 'https://api.coinmarketcap.com/data-api/v4/global-metrics/quotes/historical?convertId=2781&range=';
const HISTORY_SITE: SourceSite = { name: 'CoinMarketCap', url: 'https://coinmarketcap.com/charts/' };

interface Days {
  /** In billions of dollars. */
  history: DayValue[];
  /** Bitcoin's share in per cent. */
  dom: DayValue[];
}

/**
 * The current figures and the daily series come from different sites, so each has its own source
 * entry.
 */
interface Capitalisation extends Days {
  now: ReturnType<typeof readNow>;
  source: SourceSite;
  histSource: SourceSite;
}

/**
 * Only the capitalisation is required. Any other figure that is missing becomes undefined.
 * Percentages turn into fractions here, so 52.5 becomes 0.525, whereas `dom` stays in per cent.
 */
function readNow(response: unknown) {
  const getNumber = (...path: string[]) => num(valueAtPath(response, 'data', ...path)) ?? undefined;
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

function readHistory(response: unknown): Days {
  const points = arrayOrEmpty(valueAtPath(response, 'data', 'points')).flatMap((point) => {
    const [t, cap] = [seconds(valueAtPath(point, 'timestamp')), num(valueAtPath(point, 'marketCap'))];
    // A point without a time or with a capitalisation of 0 is dropped, which also keeps the
    // division below from dividing by zero. Bitcoin's value may be missing.
    return t && cap ? [{ day: utcDay(t), cap, bitcoin: num(valueAtPath(point, 'btcValue')) }] : [];
  });
  // With a capitalisation of 2.5e12 and 1.3e12 of it in Bitcoin, a day gets 2500 in `history` and
  // 52 in `dom`. A day without Bitcoin's value stays in `history` but is left out of `dom`, so the
  // two lists can differ in length and mustn't be matched by index.
  return {
    history: requireRows(points).map(({ day, cap }) => [day, rounded(cap / 1e9, 2)]),
    dom: points.flatMap(({ day, cap, bitcoin }) => (bitcoin ? [[day, rounded((bitcoin / cap) * 100, 2)]] : [])),
  };
}

/**
 * Returns today's values from the current data, for when the history can't be loaded. The history later replaces them,
 * because the two sources count different coins.
 */
function today({ cap, btcD }: Capitalisation['now']): Days {
  const day = utcDay(Date.now());
  // Converts to the units of `Days`: `btcD` is a fraction, so 0.525 becomes 52.5 per cent. Without
  // a share, `dom` stays empty and adds no day.
  return { history: [[day, rounded(cap / 1e9, 2)]], dom: btcD ? [[day, rounded(btcD * 100, 2)]] : [] };
}

export const marketCapDocument: MarketDocument<Capitalisation> = {
  id: 'mcap',
  intervalMs: UPDATE_INTERVAL_MS,
  // The current figures come first because the fallback for the month needs them. If they can't be
  // read, the whole run fails and no document is returned.
  async fetchData(reader, previous) {
    const now = await reader.now(NOW, parseJsonWith(readNow));
    const allTime = await reader.readOncePerDay(`${HISTORY}all`, parseJsonWith(readHistory));
    // A failure here costs only the recent days: today's point is made from `now`, and the earlier
    // days come from `previous` and `allTime`.
    const month = await reader.now(`${HISTORY}30d`, parseJsonWith(readHistory)).catch(() => today(now));
    return {
      now,
      history: byDay(previous?.history, allTime?.history, month.history),
      dom: byDay(previous?.dom, allTime?.dom, month.dom),
      source: NOW_SITE,
      histSource: HISTORY_SITE,
    };
  },
  // `ch24` and `btcD` are fractions here, and `cap` is in dollars, not in billions as in
  // `history`.
  summary: ({ now: { cap, ch24, btcD } }) => ({ cap, ch24, btcD }),
};
