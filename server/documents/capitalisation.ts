/** What all coins are worth together, now and by day, and Bitcoin's share of it. */
import { valueAtPath, listOr } from '../../src/foundation/untrusted';
import { num, seconds } from '../../src/market/exchanges/adapters/adapter';
import { fromJson, requireValue, requireRows } from '../gathering/source-reader';
import { byDay, type DayValue, rounded, utcDay } from './days';
import { EVERY_MS, type MarketDocument, type Site } from './document';

const NOW = 'https://api.coingecko.com/api/v3/global';
const NOW_SITE: Site = { name: 'CoinGecko', url: 'https://www.coingecko.com/en/charts' };
const HISTORY = 'https://api.coinmarketcap.com/data-api/v4/global-metrics/quotes/historical?convertId=2781&range=';
const HISTORY_SITE: Site = { name: 'CoinMarketCap', url: 'https://coinmarketcap.com/charts/' };

/**
 * `dom` can have fewer days than `history`, because a day without Bitcoin's value is left out of
 * it only.
 */
interface Days {
  /** Billions of dollars. */
  history: DayValue[];
  /** Per cent. */
  dom: DayValue[];
}

/**
 * `now` keeps dollars and fractions, unlike the billions and per cent of the daily lists.
 */
interface Capitalisation extends Days {
  now: ReturnType<typeof readNow>;
  source: Site;
  histSource: Site;
}

/**
 * Only the capitalisation is required. Any other missing figure becomes undefined and so drops out
 * of the JSON.
 */
function readNow(answer: unknown) {
  const figure = (...path: string[]) => num(valueAtPath(answer, 'data', ...path)) ?? undefined;
  const fraction = (...path: string[]) => {
    const percent = figure(...path);
    // 57.5 per cent becomes 0.575. Zero stays zero, since only undefined is treated as missing.
    return percent === undefined ? undefined : percent / 100;
  };
  // `|| null` makes a capitalisation of 0 fail like a missing one.
  return {
    cap: requireValue(figure('total_market_cap', 'usd') || null),
    ch24: fraction('market_cap_change_percentage_24h_usd'),
    vol: figure('total_volume', 'usd'),
    btcD: fraction('market_cap_percentage', 'btc'),
    ethD: fraction('market_cap_percentage', 'eth'),
    coins: figure('active_cryptocurrencies'),
  };
}

function readHistory(answer: unknown): Days {
  const points = listOr(valueAtPath(answer, 'data', 'points')).flatMap((point) => {
    const [t, cap] = [seconds(valueAtPath(point, 'timestamp')), num(valueAtPath(point, 'marketCap'))];
    // A capitalisation of 0 is dropped here, which also keeps the division below valid.
    return t && cap ? [{ day: utcDay(t), cap, bitcoin: num(valueAtPath(point, 'btcValue')) }] : [];
  });
  // A capitalisation of 3.2e12 with 1.84e12 in Bitcoin gives 3200 and 57.5. A response without
  // usable points is rejected.
  return {
    history: requireRows(points).map(({ day, cap }) => [day, rounded(cap / 1e9, 2)]),
    dom: points.flatMap(({ day, cap, bitcoin }) => (bitcoin ? [[day, rounded((bitcoin / cap) * 100, 2)]] : [])),
  };
}

/** Stands in while the history's site is silent. The two count different coins, so its own figures replace these. */
function today({ cap, btcD }: Capitalisation['now']): Days {
  const day = utcDay(Date.now());
  return { history: [[day, rounded(cap / 1e9, 2)]], dom: btcD ? [[day, rounded(btcD * 100, 2)]] : [] };
}

export const capitalisation: MarketDocument<Capitalisation> = {
  id: 'mcap',
  everyMs: EVERY_MS,
  async gather(ask, before) {
    // A failure here ends the update, because the fallback for the history needs these figures
    // too.
    const now = await ask.now(NOW, fromJson(readNow));
    const whole = await ask.daily(`${HISTORY}all`, fromJson(readHistory));
    // Only this request has a fallback, so one day is still added when the history can't be
    // loaded.
    const month = await ask.now(`${HISTORY}30d`, fromJson(readHistory)).catch(() => today(now));
    // For a day in several lists the later list wins, so the last month replaces stored values,
    // and days found only in `before` are kept.
    return {
      now,
      history: byDay(before?.history, whole?.history, month.history),
      dom: byDay(before?.dom, whole?.dom, month.dom),
      source: NOW_SITE,
      histSource: HISTORY_SITE,
    };
  },
  summary: ({ now: { cap, ch24, btcD } }) => ({ cap, ch24, btcD }),
};
