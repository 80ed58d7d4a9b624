/** A chart that compares the portfolio's return with that of holding only bitcoin. */
import type { ChartLineSeries } from '../../../charts/model/types';
import { theme } from '../../../charts/paint/colours';
import { T } from '../../../foundation/i18n';
import { html, setInnerHtml } from '../../../foundation/text/markup';
import { createGrowthLine, calculateGrowth } from '../figures/growth';
import { distinctFrom } from '../figures/hues';
import type { AnalyticsCard, HelpParagraphs } from '../parts/card';
import { renderControls, periodBar } from '../parts/controls';
import { plot, PLOT_PLACEHOLDER, withTimeframe, viewFor } from '../parts/plot';
import { btcCloses } from './btc-closes';
import { pct } from '../../../foundation/text/numbers';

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
const BITCOIN = '#F7931A';

function ownColour(): string {
  const { accent, pos } = theme();
  return distinctFrom(accent, BITCOIN, [pos, '#7FB4E8', '#A5C969']);
}

export const cum: AnalyticsCard = {
  id: 'cum',
  title: () => 'Накопленная доходность и BTC',
  help: HELP,
  build(cardContext) {
    const { all: dayViews, cur: currency, period } = cardContext;
    const rows = calculateGrowth(dayViews, currency, btcCloses(dayViews[0]?.d, cardContext.rebuild));
    const portfolioLine = {
      name: T('Портфель'),
      color: ownColour(),
      area: true,
      points: createGrowthLine(rows, 'index', period.from),
    };
    const bitcoinLine = {
      name: 'Bitcoin',
      color: BITCOIN,
      width: 1.6,
      points: createGrowthLine(rows, 'btc', period.from),
    };
    const series: ChartLineSeries[] = currency === 'BTC' ? [portfolioLine] : [portfolioLine, bitcoinLine];

    setInnerHtml(cardContext.body, html`${renderControls(periodBar(period))}${PLOT_PLACEHOLDER}`);
    const data = withTimeframe('D', { series, mode: 'pct', zero: true, fmt: (value) => pct(value) });
    const chart = plot(cardContext, data, viewFor(period));
    return {
      redraw() {
        portfolioLine.color = ownColour();
        chart.draw();
      },
    };
  },
};
