/** The daily flows of the spot Bitcoin funds in the USA, in millions of dollars. */
import { HOUR } from '../../src/foundation/time/durations';
import { getValueAtPath, arrayOrEmpty } from '../../src/foundation/type-guards';
import { parseNumber } from '../../src/market/exchanges/adapters/adapter';
import {
  type UncachedDataSourceReader,
  createJsonBodyParser,
  requireValue,
  requireNonEmptyRows,
} from '../dataset-cache/data-source-reader';
import { mergeByDay, type DayValue, roundTo, toUtcDay } from './days';
import { UPDATE_INTERVAL_MS, type MarketDatasetSpec, type SourceSite } from './market-dataset';
import { type EtfFlowDay, type EtfFlowTable, parseEtfFlowTable } from './etf-table';

const LAUNCH = '2024-01-11';
const TABLE_SITE: SourceSite = { name: 'Farside Investors', url: 'https://farside.co.uk/btc/' };
const FULL_TABLE_URL = 'https://farside.co.uk/bitcoin-etf-flow-all-data/';
/**
 * The URL of the backup source, which only has the daily totals of all funds together. It is needed because the site
 * with the complete table often refuses requests that don't come from a browser.
 */
const BACKUP_URL = 'https://api.coinmarketcap.com/data-api/v3/etf/overview/netflow/chart?category=all&range=';
const BACKUP_SITE: SourceSite = { name: 'CoinMarketCap', url: 'https://coinmarketcap.com/etf/bitcoin/' };
/**
 * The backup source's total for a UTC day is used only when this much time has passed since the end of that day. Before
 * that, some funds may not have reported yet.
 */
const REPORTED_AFTER_MS = 12 * HOUR;

/**
 * The total flow of a day and the flows of the single funds, in the same order as `EtfData.funds`. Null means that a
 * flow isn't known.
 */
type EtfRow = readonly [day: string, total: number | null, ...funds: (number | null)[]];

interface EtfData {
  funds: string[];
  /** One row for each trading day, the oldest first. The app adds the days up by month or week itself. */
  rows: EtfRow[];
  launch?: string;
  cum?: DayValue[];
  fundCum?: Record<string, number>;
  /** Whether the latest daily total is incomplete, because a fund that reported on the day before is still missing. */
  partial: boolean;
  /** Always empty, because no public source tells how much money and how many bitcoins each fund holds. */
  fundInfo: Record<string, never>;
  issuers: [];
  source: SourceSite;
}

function parseDailyTotals(response: unknown): EtfFlowDay[] {
  // Over a long period the source may return weekly instead of daily totals. Such a response is rejected.
  requireValue(getValueAtPath(response, 'data', 'aggregation') === 'daily' || null);
  const days = arrayOrEmpty(getValueAtPath(response, 'data', 'points')).flatMap((point): EtfFlowDay[] => {
    const [t, dollars] = [
      parseNumber(getValueAtPath(point, 'timestamp')),
      parseNumber(getValueAtPath(point, 'btcValue')),
    ];
    return t && dollars ? [[toUtcDay(t), { total: roundTo(dollars / 1e6, 1), funds: new Map() }]] : [];
  });
  // The source doesn't tell whether all funds have reported, so the latest day is left out until the next morning in
  // New York.
  return requireNonEmptyRows(days.filter(([day]) => day < toUtcDay(Date.now() - REPORTED_AFTER_MS)));
}

function toFlowDays({ funds, rows }: EtfData): EtfFlowDay[] {
  return rows.map(([day, total, ...flows]) => {
    const reported = funds.flatMap((fund, column) => (flows[column] == null ? [] : [[fund, flows[column]] as const]));
    return [day, { total, funds: new Map(reported) }];
  });
}

/**
 * Whether the last of the given days lacks a fund that reported on the day before. False if only the total of the last
 * day is known.
 */
function isFundMissing(days: readonly EtfFlowDay[]): boolean {
  const [previous, last] = [days.at(-2)?.[1].funds, days.at(-1)?.[1].funds];
  return !!previous && !!last && last.size > 0 && [...previous.keys()].some((fund) => !last.has(fund));
}

/**
 * Sets the total of the last day to null if a fund hasn't reported yet. The source's total then includes only the funds
 * that have reported.
 */
function removeIncompleteTotal(days: readonly EtfFlowDay[]): readonly EtfFlowDay[] {
  const last = days.at(-1);
  return last && isFundMissing(days) ? [...days.slice(0, -1), [last[0], { ...last[1], total: null }]] : days;
}

/**
 * Computes for each day the sum of all flows since the funds were launched. The daily flows are subtracted from the
 * table's grand total, beginning with the latest day, so the sums are right even if early days are missing.
 */
function computeTotals({ sinceLaunch, days: tableDays }: EtfFlowTable, days: readonly EtfFlowDay[]) {
  if (sinceLaunch?.total == null) return {};
  const cum: DayValue[] = [];
  let sum = sinceLaunch.total;
  for (const [day, { total }] of days.toReversed()) {
    if (total !== null) cum.unshift([day, roundTo(sum, 1)]);
    sum -= total ?? tableDays.find(([open]) => open === day)?.[1].total ?? 0;
  }
  return { launch: LAUNCH, cum, fundCum: Object.fromEntries(sinceLaunch.funds) };
}

/**
 * Adds totals from the backup source. Days that already have both a total and the flows of single funds stay unchanged.
 */
async function addBackupTotals(
  reader: UncachedDataSourceReader,
  knownDays: readonly EtfFlowDay[],
  needsLastMonth: boolean,
): Promise<EtfFlowDay[]> {
  const read = createJsonBodyParser(parseDailyTotals);
  const month = needsLastMonth ? await reader.fetchNow(`${BACKUP_URL}30d`, read) : undefined;
  const fullTable = await reader.fetchOncePerDay(`${BACKUP_URL}all`, read);
  const complete = knownDays.filter(([, { total, funds }]) => total !== null && funds.size > 0);
  return mergeByDay(knownDays, fullTable, month, complete);
}

export const etfDataset: MarketDatasetSpec<EtfData> = {
  id: 'etf',
  intervalMs: UPDATE_INTERVAL_MS,
  async fetchData(reader, previous) {
    const fullTable = await reader.fetchOncePerDay(FULL_TABLE_URL, parseEtfFlowTable);
    const table = await reader.fetchNow(TABLE_SITE.url, parseEtfFlowTable).catch(() => fullTable);
    const tableDays = removeIncompleteTotal(mergeByDay(fullTable?.days, table?.days));
    const knownDays = await addBackupTotals(reader, mergeByDay(previous && toFlowDays(previous), tableDays), !table);
    const lastTableDay = tableDays.at(-1)?.[0];
    // If the table could be loaded, the result ends with the table's last day, even if other sources have later days.
    const days = mergeByDay(knownDays, tableDays).filter(([day]) => !lastTableDay || day <= lastTableDay);
    const funds = [...new Set([table, fullTable, previous].flatMap((one) => one?.funds ?? []))];
    return {
      funds,
      rows: days.map(([day, flows]) => [day, flows.total, ...funds.map((fund) => flows.funds.get(fund) ?? null)]),
      ...(table && computeTotals(table, days)),
      partial: isFundMissing(days.filter(([, { total }]) => total !== null)),
      fundInfo: {},
      issuers: [],
      source: table ? TABLE_SITE : BACKUP_SITE,
    };
  },
  summary({ rows }) {
    const last = rows.findLast(([, total]) => total !== null);
    return last && { d: last[0], total: last[1] };
  },
};
