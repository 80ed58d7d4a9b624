/** Simulates the flows of spot Bitcoin ETFs and the website with their table. */
import { DAY, HOUR } from '../../../src/foundation/time/durations';
import { getCoinPriceSeries } from '../coins';
import type { SimulatedService } from '../service';
import { createSeededRandomSource, drawNormallyDistributedNumber } from '../random';
import { TRADING_HOURS, listTradingSessionsStartingBetween } from '../trading-hours';

const LAUNCH = Date.UTC(2024, 0, 11);
const LATE_LAUNCH = Date.UTC(2024, 6, 31);
/** The largest fund reports its flow this much later than the others. */
const LATE_REPORT_MS = 6 * HOUR;

/** Each fund's typical daily flow in millions of dollars, and its tendency towards inflows or outflows. */
const FUNDS = [
  ['IBIT', 190, 0.45],
  ['FBTC', 75, 0.2],
  ['BITB', 20, 0.15],
  ['ARKB', 40, 0.05],
  ['BTCO', 6, 0.05],
  ['EZBC', 5, 0.1],
  ['BRRR', 4, 0.1],
  ['HODL', 8, 0.2],
  ['BTCW', 3, 0.05],
  ['GBTC', 45, -0.8],
  ['BTC', 16, 0.25],
] as const;

interface FundDay {
  t: number;
  /** The flow of each fund in millions of dollars. Null if the fund didn't exist yet or hasn't reported its flow. */
  flows: (number | null)[];
  total: number;
}

function sum(values: readonly (number | null | undefined)[]): number {
  return values.reduce<number>((total, value) => total + (value ?? 0), 0);
}

/** The flows of all finished trading days. They are random, but higher on days on which the price of Bitcoin rises. */
export function generateEtfFlows(now: number): FundDay[] {
  const ended = listTradingSessionsStartingBetween(TRADING_HOURS.usa, LAUNCH, now).filter(({ end }) => end <= now);
  return ended.map(({ start, end }) => {
    const t = start - (start % DAY);
    const { o, c } = getCoinPriceSeries('BTC').bar(t, t + DAY);
    const random = createSeededRandomSource(`funds/${t}`);
    const flows = FUNDS.map(([fund, size, lean]) => {
      const flow =
        size < 10 && random() < 0.6
          ? 0
          : size * (lean + (c / o - 1) * 35 + drawNormallyDistributedNumber(random) * 0.6);
      const isMissing = (fund === 'BTC' && t < LATE_LAUNCH) || (fund === 'IBIT' && now < end + LATE_REPORT_MS);
      return isMissing ? null : Math.round(flow * 10) / 10;
    });
    return { t, flows, total: sum(flows) };
  });
}

const FIGURE = new Intl.NumberFormat('en-US', { minimumFractionDigits: 1, maximumFractionDigits: 1 });

function renderFigure(value: number | null): string {
  if (value === null) return '-';
  return value < 0 ? `<span class="redFont">(${FIGURE.format(-value)})</span>` : FIGURE.format(Math.abs(value));
}

function renderRow(tag: 'th' | 'td', cells: readonly string[]): string {
  return `<tr>${cells.map((cell) => `<${tag}><span class="tabletext">${cell}</span></${tag}>`).join('')}</tr>`;
}

const DAYS_SHOWN: Readonly<Record<string, number>> = { '/btc/': 15, '/bitcoin-etf-flow-all-data/': Infinity };

export const etfFlowSite: SimulatedService = ({ path, now }) => {
  const shown = DAYS_SHOWN[path];
  if (!shown) return undefined;
  const days = generateEtfFlows(now);
  const sums = FUNDS.map((_, column) => sum(days.map(({ flows }) => flows[column])));
  const rows = [
    renderRow('th', ['&nbsp;', ...FUNDS.map(() => '<img alt="">'), '&nbsp;Total']),
    renderRow('th', ['', ...FUNDS.map(([fund]) => `&nbsp;&nbsp;${fund}`), '']),
    renderRow('th', ['Fee', ...FUNDS.map(() => '0.25%'), '']),
    ...days
      .slice(-shown)
      .map(({ t, flows, total }) =>
        renderRow('td', [new Date(t).toUTCString().slice(5, 16), ...[...flows, total].map(renderFigure)]),
      ),
    renderRow('td', ['Total', ...[...sums, sum(sums)].map(renderFigure)]),
  ];
  return { status: 200, type: 'text/html; charset=utf-8', body: `<table class="etf">${rows.join('\n')}</table>` };
};
