/** A chart that compares the portfolio's return with that of holding only bitcoin. */
import type { ChartLineSeries } from '../../../charts/model/types';
import { getChartColors } from '../../../charts/paint/theme-colours';
import { T } from '../../../foundation/i18n';
import { html, setInnerHtml } from '../../../foundation/text/markup';
import { createRebasedGrowthLine, listDailyGrowthAndBitcoinPrices } from '../figures/growth';
import { chooseDistinctColor } from '../figures/distinct-color';
import type { AnalyticsCard, HelpParagraphs } from '../parts/card';
import { renderCardControls, renderPeriodButtons } from '../parts/controls';
import {
  createCardChart,
  PLOT_PLACEHOLDER,
  addTimeframeToChartData,
  createChartViewForPeriod,
} from '../parts/card-chart';
import { getBitcoinClosingPrices } from './bitcoin-closing-prices';
import { formatPercent } from '../../../foundation/text/numbers';

const HELP: HelpParagraphs = [
  [
    'Что это.',
    'Как вырос бы 1 $, вложенный в начале периода: линия портфеля — по доходности дней (пополнения не влияют), оранжевая — изменение цены Bitcoin за то же время.',
  ],
  [
    'Зачем.',
    'Видно, обгоняет ли портфель биткоин: если линия портфеля выше — вложения работают лучше, чем просто держать BTC.',
  ],
  ['Начало.', '0 % — первый день периода, выбранного на карточке.'],
];
const BITCOIN_COLOR = '#F7931A';

function getPortfolioColor(): string {
  const { accent, pos } = getChartColors();
  return chooseDistinctColor(accent, BITCOIN_COLOR, [pos, '#7FB4E8', '#A5C969']);
}

export const growthCard: AnalyticsCard = {
  id: 'cum',
  title: () => 'Накопленная доходность и BTC',
  help: HELP,
  build(cardContext) {
    const { dayViews, currency, period } = cardContext;
    const rows = listDailyGrowthAndBitcoinPrices(
      dayViews,
      currency,
      getBitcoinClosingPrices(dayViews[0]?.d, cardContext.rebuild),
    );
    const portfolioLine = {
      name: T('Портфель'),
      color: getPortfolioColor(),
      area: true,
      points: createRebasedGrowthLine(rows, 'index', period.from),
    };
    const bitcoinLine = {
      name: 'Bitcoin',
      color: BITCOIN_COLOR,
      width: 1.6,
      points: createRebasedGrowthLine(rows, 'btc', period.from),
    };
    const series: ChartLineSeries[] = currency === 'BTC' ? [portfolioLine] : [portfolioLine, bitcoinLine];

    setInnerHtml(cardContext.body, html`${renderCardControls(renderPeriodButtons(period))}${PLOT_PLACEHOLDER}`);
    const data = addTimeframeToChartData('D', {
      series,
      mode: 'pct',
      zero: true,
      fmt: (value) => formatPercent(value),
    });
    const chart = createCardChart(cardContext, data, createChartViewForPeriod(period));
    return {
      redraw() {
        portfolioLine.color = getPortfolioColor();
        chart.draw();
      },
    };
  },
};
