/** Market events that charts show: big trades and liquidations. */
import { isOlderThan } from '../foundation/time/age';
import { MINUTE } from '../foundation/time/durations';
import { QZ } from '../foundation/qz';
import { combineTradesToBubbles, sumEventsByCandle, combineLiquidationsToDots } from './events/events-by-candle';
import {
  createEmptyEventSeries,
  normalizeTradesOrLiquidations,
  combineFillsToOrders,
  type TradeOrLiquidation,
  type EventMarket,
  type EventSeries,
  type EventPeriod,
} from './events/events';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from './exchanges/exchanges';
import {
  LIQUIDATION_EXCHANGES,
  LIQUIDATION_EXCHANGE_NAMES,
  fetchLiquidations,
  fetchRecordedBigTrades,
  type LiquidationQuery,
  type RecordedTrades,
} from './events/recorded-events';
import { fetchLatestTradesForAverage, fetchLatestTrades } from './events/spot-trades';
import { collectRecentTrades } from './events/trade-tape';
import type { InstrumentKey } from './types';

export interface EventOptions {
  bigtrades?: { min?: number };
  /** `ex` is the exchange that the scope "venue" means. By default it is the instrument's own. */
  liquidations?: { min?: number; tf?: number; scope?: 'all' | 'venue'; ex?: string };
}

export interface LoadedEvents {
  bigtrades?: EventSeries;
  liquidations?: EventSeries;
}

const ANSWER_MAX_AGE = 15_000;
const MAX_ANSWERS = 40;
const answers = new Map<string, { at: number; answer: Promise<unknown> }>();

/** Shares one response between indicators that request the same data within a few seconds. */
function shareAnswer<Answer>(name: string, ask: () => Promise<Answer>): Promise<Answer> {
  const known = answers.get(name);
  if (known && !isOlderThan(known.at, ANSWER_MAX_AGE)) return known.answer as Promise<Answer>;
  if (answers.size > MAX_ANSWERS) answers.clear();
  const answer = ask();
  answers.set(name, { at: Date.now(), answer });
  return answer;
}

/** Splits an instrument key into its exchange and symbol. A key without an exchange means the default exchange. */
function instrument(key: InstrumentKey | { ex?: string; src?: string; sym: string }): EventMarket {
  if (typeof key !== 'string') return { ex: key.ex ?? key.src ?? DEFAULT_EXCHANGE, sym: key.sym };
  const colon = key.indexOf(':');
  return colon < 0 ? { ex: DEFAULT_EXCHANGE, sym: key } : { ex: key.slice(0, colon), sym: key.slice(colon + 1) };
}

function getLatestTrades(market: EventMarket): Promise<EventSeries> {
  return shareAnswer(`trades:${market.ex}:${market.sym}`, () =>
    market.ex === AVERAGE_EXCHANGE
      ? fetchLatestTradesForAverage(market.sym, getLatestTrades)
      : fetchLatestTrades(market),
  );
}

function addRecordedTrades(
  latest: EventSeries,
  recorded: RecordedTrades | null,
  events: TradeOrLiquidation[],
): EventSeries {
  return {
    ...latest,
    state: recorded || latest.events.length > 0 ? 'partial' : latest.state,
    source: [latest.source, recorded?.source].filter(Boolean).join(' + '),
    events,
    recorded: recorded !== null,
    since: recorded?.since ?? null,
    keepDays: recorded?.keepDays ?? null,
  };
}

async function loadBigTrades(market: EventMarket, period: EventPeriod, min: number): Promise<EventSeries> {
  const name = `${market.ex}:${market.sym}`;
  const [latest, recorded] = await Promise.all([
    getLatestTrades(market),
    shareAnswer(`big:${name}:${Math.floor(period.from / MINUTE)}:${min}`, () =>
      fetchRecordedBigTrades(market, period.from, period.to, min),
    ),
  ]);
  const everything: EventPeriod = { from: 0, to: Infinity };
  const recordedTrades = recorded?.events ?? [];
  // Only the large trades are collected. There are thousands of small ones a minute, which would soon replace the large
  // ones of earlier days. With a low minimum this still happens, so the recorded trades are added once more below.
  const tape = collectRecentTrades(
    name,
    normalizeTradesOrLiquidations([...latest.events, ...recordedTrades], everything, min),
  );
  return addRecordedTrades(latest, recorded, normalizeTradesOrLiquidations([...tape, ...recordedTrades], period, min));
}

/** Loads the requested series of events. Never fails: a series that can't be loaded has the state "unavailable". */
async function load(key: InstrumentKey, from: number, to: number, options: EventOptions): Promise<LoadedEvents> {
  if (!Number.isFinite(from) || !Number.isFinite(to) || to < from) return {};
  const market = instrument(key);
  const loaded: LoadedEvents = {};
  const work: Promise<void>[] = [];
  const put = (name: keyof LoadedEvents, series: Promise<EventSeries>): void => {
    work.push(series.catch(() => createEmptyEventSeries('unavailable')).then((answer) => void (loaded[name] = answer)));
  };
  if (options.bigtrades) put('bigtrades', loadBigTrades(market, { from, to }, Math.max(0, options.bigtrades.min ?? 0)));
  if (options.liquidations) {
    const { min = 0, tf = 0, scope = 'all', ex = market.ex } = options.liquidations;
    const query: LiquidationQuery = { ...market, ex, from, to, min: Math.max(0, min), tf, scope };
    put(
      'liquidations',
      shareAnswer(`liq:${Object.values(query).join(':')}`, () => fetchLiquidations(query)),
    );
  }
  await Promise.all(work);
  return loaded;
}

export const chartEvents = {
  load,
  instrument,
  orders: combineFillsToOrders,
  tapeOf: collectRecentTrades,
  bubbles: combineTradesToBubbles,
  buckets: sumEventsByCandle,
  dots: combineLiquidationsToDots,
  LIQ: LIQUIDATION_EXCHANGES,
  LIQ_NAMES: LIQUIDATION_EXCHANGE_NAMES,
};

QZ.chartEvents = chartEvents;
