/** The flows and holdings of each spot Bitcoin ETF. */
import { positiveOrNull, isFiniteNumber } from '../../foundation/type-guards';
import { hasFlowHistoryForDays, listReportedDailyFlows } from './etf-flows';
import type { EtfFlows } from './types';
import { round } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { addDays, getToday } from '../../foundation/time/days';

/** The last day, a week, a month, or all time. */
export type FundPeriod = 'D' | 'W' | 'M' | 'A';

export interface EtfFund {
  name: string;
  flow: number | null;
  aum: number | null;
  btc: number | null;
  /** Whether the number of bitcoins is estimated from the fund's assets and the price. */
  isEstimated: boolean;
  share: number | null;
}

const DAYS_BACK = { D: 0, W: 6, M: 29 };

const sumFundAssets = ({ fundInfo = {} }: EtfFlows): number =>
  sum(Object.values(fundInfo), ({ aum }) => positiveOrNull(aum));

function getFundHoldings(data: EtfFlows, name: string, price: number | null): Omit<EtfFund, 'flow'> {
  const aum = positiveOrNull(data.fundInfo?.[name]?.aum);
  const held = positiveOrNull(data.issuers?.find(({ fund }) => fund === name)?.btc);
  const btc = held ?? (aum && price && (aum * 1e6) / price);
  return { name, aum, btc, isEstimated: held === null, share: aum && aum / sumFundAssets(data) };
}

/** Returns the value of all funds' assets in millions of dollars. */
export function getEtfAssetsInMillions(data: EtfFlows): number | null {
  return positiveOrNull(data.assets) ?? positiveOrNull(sumFundAssets(data));
}

export function getBitcoinsHeldByEtfs(data: EtfFlows, bitcoinPrice: number | null): number | null {
  const names = new Set([...Object.keys(data.fundInfo ?? {}), ...(data.issuers ?? []).map(({ fund }) => fund)]);
  return positiveOrNull(sum([...names], (name) => getFundHoldings(data, name, bitcoinPrice).btc));
}

interface FundSummary {
  funds: EtfFund[];
  /** The part of the total flow that no listed fund accounts for; null if there is none. */
  others: number | null;
  /** The first day for which the flows of single funds are known. Null unless the period begins earlier. */
  lateStart: string | null;
}

export function summarizeFunds(data: EtfFlows, period: FundPeriod, bitcoinPrice: number | null): FundSummary {
  const days = listReportedDailyFlows(data);
  const last = days.at(-1)?.[0] ?? getToday();
  const from = period === 'A' ? '' : addDays(last, -DAYS_BACK[period]);
  const rows = (data.rows ?? []).filter(([day]) => (period === 'D' ? day === last : day >= from));
  const sourceTotals = period === 'A' ? data.fundCum : undefined;
  const funds = (data.funds ?? []).flatMap((name, column) => {
    const flows = rows.map((row) => row[column + 2]).filter(isFiniteNumber);
    const flow = sourceTotals?.[name] ?? (flows.length > 0 ? sum(flows) : null);
    return flow === null && !data.fundInfo?.[name] ? [] : [{ ...getFundHoldings(data, name, bitcoinPrice), flow }];
  });
  const split = sourceTotals ? [] : rows.filter(([, total, ...flows]) => total != null && flows.some(isFiniteNumber));
  const unnamed = sum(split, ([, total, ...flows]) => (total ?? 0) - sum(flows.filter(isFiniteNumber)));
  const start = split[0]?.[0];
  // A period that begins on days without trading isn't incomplete.
  const known = period === 'A' || hasFlowHistoryForDays(data, DAYS_BACK[period] + 1);
  const missesDays = start !== undefined && (!known || days.some(([day]) => day >= from && day < start));
  return { funds, others: round(unnamed, 1) || null, lateStart: missesDays ? start : null };
}
