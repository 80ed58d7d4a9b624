/** The card that lists the spot bitcoin ETFs with their flows and holdings. */
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { listReportedDailyFlows } from '../../market/datasets/etf-flows';
import { type EtfFund, type FundPeriod, summarizeFunds } from '../../market/datasets/etf-funds';
import { formatMillions } from '../../market/datasets/texts';
import type { EtfFlows } from '../../market/datasets/types';
import {
  renderEmptyOrLoadingState,
  renderMarketCard,
  renderChoiceButtons,
  renderBoldNumberColoredBySign,
} from './kit/page-markup';
import { type TableColumn, toggleTableSort, type TableSort, sortTableRows, renderTable } from './kit/table';
import { createChoiceSetting } from './kit/page-session';
import { formatDate } from '../../foundation/time/date-text';
import { formatPercent, formatNumber } from '../../foundation/text/numbers';
import { getSignClass } from '../../foundation/helpers';

const DEFAULT_COLOR = '#3A4A6B';
const ISSUERS = new Map<string, readonly [name: string, colour: string]>([
  ['IBIT', ['BlackRock', '#000000']],
  ['FBTC', ['Fidelity', '#368727']],
  ['BITB', ['Bitwise', '#E84A2B']],
  ['ARKB', ['Ark · 21Shares', '#0A6EBD']],
  ['BTCO', ['Invesco Galaxy', '#7A2E8C']],
  ['EZBC', ['Franklin', '#1F3B6E']],
  ['BRRR', ['CoinShares', '#2E3A59']],
  ['HODL', ['VanEck', '#1B6F5C']],
  ['BTCW', ['WisdomTree', '#5B6770']],
  ['GBTC', ['Grayscale', '#2B2C6C']],
  ['BTC', ['Grayscale Mini', '#2B2C6C']],
  ['DEFI', ['Hashdex', '#6B4BD6']],
  ['MSBT', ['Morgan Stanley', DEFAULT_COLOR]],
]);
const FLOW_HEADERS = { D: 'За день', W: 'За 7 дней', M: 'За 30 дней', A: 'За всё время' };
/** A row for all funds that the source doesn't list one by one. */
const OTHER_FUNDS: EtfFund = { name: '', flow: null, aum: null, btc: null, isEstimated: false, share: null };

/**
 * Sorts by the size of the flow, the largest first, whether it is an inflow or an outflow. Only this object has this
 * meaning: a copy of it sorts inflows before outflows.
 */
export const SORT_BY_FLOW_SIZE: TableSort = { k: 'flow', dir: -1 };

export const flowPeriod = createChoiceSetting<FundPeriod>(
  'mkEtfFp',
  [
    ['D', 'Последний день'],
    ['W', '7 дней'],
    ['M', '30 дней'],
    ['A', 'Всё время'],
  ],
  'M',
);

function renderFundName({ name }: EtfFund): MarkupPart {
  if (!name) return html`<span class="sub">${T('Остальные фонды')}</span>`;
  const [issuer, colour] = ISSUERS.get(name) ?? ['', DEFAULT_COLOR];
  return html`<span class="as-n"><span class="fund-badge" aria-hidden="true" style="--c:${colour}">${name.slice(0, 4)}</span><span><b>${name}</b><small>${issuer}</small></span></span>`;
}

function renderFlowCell(flow: number | null, maxFlow: number): Markup {
  if (flow === null) return html`<span class="hint">—</span>`;
  const width = ((Math.abs(flow) / maxFlow) * 50).toFixed(1);
  return html`<span class="fund-flow"><span class="${getSignClass(flow)}"><i style="width:${width}%"></i></span>${renderBoldNumberColoredBySign(formatMillions(flow))}</span>`;
}

const formatBitcoins = ({ btc, isEstimated: estimated }: EtfFund): string =>
  `${btc && estimated ? '≈ ' : ''}${formatNumber(btc, 0)}`;

function createHoldingColumn(
  key: 'aum' | 'btc' | 'share',
  header: string,
  formatValue: (fund: EtfFund) => string,
): TableColumn<EtfFund> {
  return { key, head: header, cell: (fund) => fund.name && formatValue(fund), value: (fund) => fund[key] };
}

function createFundColumns(maxFlow = 1, isSortedBySize = false): TableColumn<EtfFund>[] {
  return [
    { key: 'r', head: '', cell: ({ name }, position) => name && position },
    { key: 'n', head: T('Фонд'), cell: renderFundName, value: ({ name }) => name, isAscendingFirst: true },
    {
      key: 'flow',
      head: T(FLOW_HEADERS[flowPeriod.now()]),
      cell: ({ flow }) => renderFlowCell(flow, maxFlow),
      value: ({ flow }) => (isSortedBySize ? flow && Math.abs(flow) : flow),
    },
    createHoldingColumn('aum', T('Активы'), ({ aum }) => formatMillions(aum, false)),
    createHoldingColumn('btc', 'BTC', formatBitcoins),
    createHoldingColumn('share', T('Доля'), ({ share }) => formatPercent(share, 1, false)),
  ];
}

/**
 * Returns the sort order after a click on a header. The column of flows has three orders: by size, inflows first,
 * outflows first.
 */
export function toggleFundTableSort(currentSort: TableSort, columnKey: string): TableSort {
  if (columnKey === 'flow' && currentSort.k === columnKey && currentSort.dir === 1) return SORT_BY_FLOW_SIZE;
  return toggleTableSort(createFundColumns(), currentSort === SORT_BY_FLOW_SIZE ? null : currentSort, columnKey);
}

export function renderEtfFundsCard(data: EtfFlows, sort: TableSort, bitcoinPrice: number | null): Markup {
  const { funds, others, lateStart } = summarizeFunds(data, flowPeriod.now(), bitcoinPrice);
  const otherFundsRow =
    others !== null && funds.some(({ flow }) => flow !== null) ? [{ ...OTHER_FUNDS, flow: others }] : [];
  const maxFlow = Math.max(1e-4, ...[...funds, ...otherFundsRow].map(({ flow }) => Math.abs(flow ?? 0)));
  const isSortedBySize = sort === SORT_BY_FLOW_SIZE;
  const allColumns = createFundColumns(maxFlow, isSortedBySize);
  const lastDay = flowPeriod.now() === 'D' && listReportedDailyFlows(data).at(-1)?.[0];
  const note = lastDay
    ? T('За {d}', { d: formatDate(lastDay) })
    : lateStart && T('Разбивка по фондам — с {d}', { d: formatDate(lateStart) });
  const rows = renderTable([...sortTableRows(funds, allColumns, sort), ...otherFundsRow], allColumns, {
    className: 'fund-tbl',
    sort,
    sortMark: isSortedBySize && '|↓|',
  });
  const content = funds.length > 0 ? rows : renderEmptyOrLoadingState(T('Нет данных'), 'bank');
  return renderMarketCard(T('По фондам'), renderChoiceButtons(flowPeriod, 'period'), [
    content,
    note && html`<p class="hint mk-under">${note}</p>`,
  ]);
}
