/** The daily flows of the spot Bitcoin funds in the USA, in millions of dollars. */
import { HOUR } from '../../src/foundation/time/durations';
import { valueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { num } from '../../src/market/exchanges/adapters/adapter';
import { type SourceReader, parseJsonWith, requireValue, requireRows } from '../gathering/source-reader';
import { byDay, type DayValue, rounded, utcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDocument, type SourceSite } from './document';
import { type EtfFlowDay, type EtfFlowTable, parseEtfFlowTable } from './etf-table';

const LAUNCH = '2024-01-11';
const TABLE_SITE: SourceSite = { name: 'Farside Investors', url: 'https://farside.co.uk/btc/' };
const WHOLE_TABLE = 'https://farside.co.uk/bitcoin-etf-flow-all-data/';
/** The table's site often refuses whoever is no browser. This one knows the days' totals, but not the funds. */
const RESERVE = 'https://api.coinmarketcap.com/data-api/v3/etf/overview/netflow/chart?category=all&range=';
const RESERVE_SITE: SourceSite = { name: 'CoinMarketCap', url: 'https://coinmarketcap.com/etf/bitcoin/' };
/** After a day's end in UTC, which in New York is its early evening. */
const REPORTED_AFTER_MS = 12 * HOUR;

/** The funds' flows stand in the order of `funds`. */
type Row = readonly [day: string, total: number | null, ...funds: (number | null)[]];

interface Etf {
  funds: string[];
  /** Every day that was ever read, so that no sums by month or week are needed beside them. */
  rows: Row[];
  launch?: string;
  cum?: DayValue[];
  fundCum?: Record<string, number>;
  /** The last total lacks a fund. */
  partial: boolean;
  /** No open source tells the funds' assets and bitcoins. */
  fundInfo: Record<string, never>;
  issuers: [];
  source: SourceSite;
}

function readTotals(answer: unknown): EtfFlowDay[] {
  // Over a long range the points may be sums of weeks.
  requireValue(valueAtPath(answer, 'data', 'aggregation') === 'daily' || null);
  const days = arrayOrEmpty(valueAtPath(answer, 'data', 'points')).flatMap((point): EtfFlowDay[] => {
    const [t, dollars] = [num(valueAtPath(point, 'timestamp')), num(valueAtPath(point, 'btcValue'))];
    return t && dollars ? [[utcDay(t), { total: rounded(dollars / 1e6, 1), funds: new Map() }]] : [];
  });
  // Nothing tells here whether all funds have reported, and until the next morning in New York they may not have.
  return requireRows(days.filter(([day]) => day < utcDay(Date.now() - REPORTED_AFTER_MS)));
}

function daysOf({ funds, rows }: Etf): EtfFlowDay[] {
  return rows.map(([day, total, ...flows]) => {
    const reported = funds.flatMap((fund, column) => (flows[column] == null ? [] : [[fund, flows[column]] as const]));
    return [day, { total, funds: new Map(reported) }];
  });
}

/** Whether a fund that reported on the day before is missing on the last of these days. */
function lacksFund(days: readonly EtfFlowDay[]): boolean {
  const [before, last] = [days.at(-2)?.[1].funds, days.at(-1)?.[1].funds];
  return !!before && !!last && last.size > 0 && [...before.keys()].some((fund) => !last.has(fund));
}

/** The table adds up whatever has come so far; a day's total is known when the last fund has reported. */
function settled(days: readonly EtfFlowDay[]): readonly EtfFlowDay[] {
  const last = days.at(-1);
  return last && lacksFund(days) ? [...days.slice(0, -1), [last[0], { ...last[1], total: null }]] : days;
}

/** The sums since the launch, counted back from the table's own: they hold even when early days are missing. */
function sumsOf({ sinceLaunch, days: listed }: EtfFlowTable, days: readonly EtfFlowDay[]) {
  if (sinceLaunch?.total == null) return {};
  const cum: DayValue[] = [];
  let sum = sinceLaunch.total;
  for (const [day, { total }] of days.toReversed()) {
    if (total !== null) cum.unshift([day, rounded(sum, 1)]);
    sum -= total ?? listed.find(([open]) => open === day)?.[1].total ?? 0;
  }
  return { launch: LAUNCH, cum, fundCum: Object.fromEntries(sinceLaunch.funds) };
}

/** The reserve only fills in: a day with its funds stays as it is. */
async function fromReserve(ask: SourceReader, known: readonly EtfFlowDay[], lately: boolean): Promise<EtfFlowDay[]> {
  const read = parseJsonWith(readTotals);
  const month = lately ? await ask.now(`${RESERVE}30d`, read) : undefined;
  const whole = await ask.readOncePerDay(`${RESERVE}all`, read);
  const told = known.filter(([, { total, funds }]) => total !== null && funds.size > 0);
  return byDay(known, whole, month, told);
}

export const etf: MarketDocument<Etf> = {
  id: 'etf',
  intervalMs: UPDATE_INTERVAL_MS,
  async fetchData(ask, before) {
    const whole = await ask.readOncePerDay(WHOLE_TABLE, parseEtfFlowTable);
    const table = await ask.now(TABLE_SITE.url, parseEtfFlowTable).catch(() => whole);
    const listed = settled(byDay(whole?.days, table?.days));
    const known = await fromReserve(ask, byDay(before && daysOf(before), listed), !table);
    const lastListed = listed.at(-1)?.[0];
    // While the table is read, it alone says which day is the last.
    const days = byDay(known, listed).filter(([day]) => !lastListed || day <= lastListed);
    const funds = [...new Set([table, whole, before].flatMap((one) => one?.funds ?? []))];
    return {
      funds,
      rows: days.map(([day, flows]) => [day, flows.total, ...funds.map((fund) => flows.funds.get(fund) ?? null)]),
      ...(table && sumsOf(table, days)),
      partial: lacksFund(days.filter(([, { total }]) => total !== null)),
      fundInfo: {},
      issuers: [],
      source: table ? TABLE_SITE : RESERVE_SITE,
    };
  },
  summary({ rows }) {
    const last = rows.findLast(([, total]) => total !== null);
    return last && { d: last[0], total: last[1] };
  },
};
