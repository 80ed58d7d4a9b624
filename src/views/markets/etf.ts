/** The page about money that flows into and out of the spot bitcoin ETFs in the USA. */
import { app } from '../../app/app';
import { BITCOIN_PRICE_KEY } from '../../diary/document/assets';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { DAY } from '../../foundation/time/durations';
import {
  getCumulativeFundFlows,
  type EtfStats,
  sumFundFlows,
  type FlowInterval,
  sumFlowsByInterval,
  hasFlowsOfEveryTradingDay,
} from '../../market/datasets/etf-flows';
import { getEtfAssetsInMillions, getBitcoinsHeldByEtfs } from '../../market/datasets/etf-funds';
import { formatMillions } from '../../market/datasets/texts';
import type { EtfFlows } from '../../market/datasets/types';
import { renderMarketAlertButton, marketAlertForms } from './market-alert-form';
import { SORT_BY_FLOW_SIZE, renderEtfFundsCard, toggleFundTableSort, flowPeriod } from './etf-funds';
import { createLinePlot, createDailyChartPoints, createFullRangePlot } from './kit/daily-plots';
import {
  renderMarketCard,
  renderMarketFigures,
  renderChoiceButtons,
  renderMainFigureCard,
  renderBoldNumberColoredBySign,
} from './kit/page-markup';
import { type ChartRenderer, MarketPage } from './kit/market-page';
import { createChoiceSetting, registerMarketPage, type PlotOptions } from './kit/page-session';
import { formatDate } from '../../foundation/time/date-text';
import { formatNumber } from '../../foundation/text/numbers';

const FIRST_TRADING_DAY = '2024-01-11';
const DAYS_PER_INTERVAL = { D: 1, W: 7, M: 30 };
const INITIAL_DAYS = 92;

const flowInterval = createChoiceSetting<FlowInterval>(
  'mkEtfTf',
  [
    ['D', 'День'],
    ['W', 'Неделя'],
    ['M', 'Месяц'],
  ],
  'D',
);

function findBitcoinPrice(): number | null {
  const quotedPrices = Object.entries(app.quotes).flatMap(([key, quote]) =>
    /(?:^|:)BTCUSDT$/.test(key) ? [quote?.p] : [],
  );
  return (
    [app.live?.btcPx, ...quotedPrices, engine.lastPrice(BITCOIN_PRICE_KEY)].find((price) => price && price > 0) ?? null
  );
}

function renderHoldings(data: EtfFlows): Markup | false {
  const [totalAssets, totalBitcoins] = [getEtfAssetsInMillions(data), getBitcoinsHeldByEtfs(data, findBitcoinPrice())];
  const coins =
    totalBitcoins &&
    html`<span>${T('Биткоинов у фондов')} <b class="num">≈ ${formatNumber(totalBitcoins, 0)} BTC</b></span>`;
  return (
    totalAssets !== null &&
    html`<p class="mk-facts"><span>${T('Активы фондов')} <b class="num">${formatMillions(totalAssets, false)}</b></span>${coins}</p>`
  );
}

function describeTotalStart({ cum }: EtfFlows, { first, byMonths }: EtfStats): string {
  if (!first) return '';
  const d = formatDate(first);
  if (cum?.length || first <= FIRST_TRADING_DAY) return T('«Всего» — с запуска фондов, {d}', { d });
  if (byMonths) return T('«Всего» — по месяцам с {d}', { d: formatDate(first, 'since') });
  return T('«Всего» — с {d}: раньше этих дней у сервера нет', { d });
}

function renderToday(data: EtfFlows): Markup {
  const stats = sumFundFlows(data);
  const { last, partial } = stats;
  const label = last ? T('Приток за {d}', { d: formatDate(last[0]) }) : T('Приток');
  const note = partial && T('За {d} отчитались ещё не все фонды', { d: formatDate(partial[0], 'short') });
  const formatPeriodFlow = (days: number, sum: number): Markup =>
    renderBoldNumberColoredBySign(formatMillions(hasFlowsOfEveryTradingDay(data, days) ? sum : null));
  const sums = renderMarketFigures([
    [T('За 7 дней'), formatPeriodFlow(7, stats.w)],
    [T('За 30 дней'), formatPeriodFlow(30, stats.m)],
    [T('За квартал'), formatPeriodFlow(91, stats.q)],
    [T('За год'), formatPeriodFlow(365, stats.y)],
    [T('Всего'), renderBoldNumberColoredBySign(formatMillions(stats.all))],
  ]);
  const since = html`<p class="hint mk-under">${describeTotalStart(data, stats)}</p>`;
  return renderMainFigureCard(
    label,
    renderMarketAlertButton('mkEtf'),
    renderBoldNumberColoredBySign(formatMillions(last?.[1])),
    note,
    [sums, renderHoldings(data), since],
  );
}

function createFlowsPlot(data: EtfFlows, interval: FlowInterval): PlotOptions {
  const points = createDailyChartPoints(sumFlowsByInterval(data, interval));
  const plot = createFullRangePlot({
    points,
    fmt: (millions) => formatMillions(millions),
    label: T('Приток'),
    signed: true,
    tfMs: DAYS_PER_INTERVAL[interval] * DAY,
  });
  const from = (points.at(-1)?.t ?? 0) - INITIAL_DAYS * DAY;
  return interval === 'D' ? { ...plot, view: { range: { from } } } : plot;
}

function createTotalFlowPlot(data: EtfFlows): PlotOptions {
  const series = {
    name: T('Накоплено'),
    color: '#2F80FF',
    area: true,
    points: createDailyChartPoints(getCumulativeFundFlows(data), 1000),
  };
  return createLinePlot(series, { fmt: (billions) => formatMillions(billions * 1000, false) });
}

function renderHistories(data: EtfFlows, renderChart: ChartRenderer): Markup {
  const flows = renderChart('flows', 'bars', flowInterval.now(), () => createFlowsPlot(data, flowInterval.now()));
  const sum = renderChart('sum', 'lines', '', () => createTotalFlowPlot(data));
  return html`<div class="win mk-pair">${renderMarketCard(T('Притоки'), renderChoiceButtons(flowInterval, 'step'), flows)}${renderMarketCard(T('Накопленный приток'), null, sum)}</div>`;
}

registerMarketPage('mk-etf', (session) => {
  let sort = SORT_BY_FLOW_SIZE;
  const page = new MarketPage(
    session,
    'etf',
    (data, renderChart) =>
      html`<div class="win">${renderToday(data)}</div>${renderHistories(data, renderChart)}<div class="win">${renderEtfFundsCard(data, sort, findBitcoinPrice())}</div>`,
  );
  page.handleClicks({
    mkbell: () => marketAlertForms.form('mkEtf', () => page.render()),
    step: flowInterval.choose,
    period: flowPeriod.choose,
    order: (key) => (sort = toggleFundTableSort(sort, key)),
  });
});
