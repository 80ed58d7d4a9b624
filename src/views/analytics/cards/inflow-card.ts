/** A chart of the money that was brought into the portfolio, less the money taken out. */
import { convertDollars, getRatesOfPastDay } from '../../../app/kit/format-money';
import { renderPagination } from '../../../app/kit/pager';
import { bindButtonClicks } from '../../../charts/widgets/chart-controls';
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { formatBucket, type AnalyticsTimeframe } from '../figures/buckets';
import { type InflowConversion, type InflowBucket, sumDepositsAndWithdrawalsByBucket } from '../figures/inflow';
import { openInflowItemList, paginate } from '../inflow/breakdown';
import type { AnalyticsCard, HelpParagraphs } from '../parts/card';
import { getCardCurrency, findValidChoice, getAnalyticsSetting } from '../parts/card-settings';
import {
  bindSettingButtons,
  renderCardControls,
  renderPeriodDropdown,
  renderTimeframeButtons,
} from '../parts/controls';
import {
  renderCaptionedValueGrid,
  createAmountFormatter,
  type FigureFormatter,
  renderNoDataMessage,
  renderCardRowContent,
  renderNumberColoredBySign,
} from '../parts/figure-markup';
import { createBucketChart, SHORT_PLOT_PLACEHOLDER } from '../parts/card-chart';
import { sum } from '../../../foundation/lists';

const HELP: HelpParagraphs = [
  [
    'Что это.',
    'Деньги, которые пришли в портфель извне: пополнения и покупки за внешние средства. Выводы — со знаком минус. К доходу от криптовалют это отношения не имеет.',
  ],
  ['Столбики.', 'Итог за неделю, месяц, квартал или год: выше нуля — внесли больше, чем вывели.'],
  [
    'Над графиком.',
    'Пришло минус выведено за выбранный период — сколько своих денег вы вложили; пока вы держите палец на столбике — за него. Нажмите на сумму, чтобы сменить валюту.',
  ],
];
const INFLOW_TIMEFRAMES: readonly AnalyticsTimeframe[] = ['W', 'M', 'Q', 'Y'];
const ROWS_PER_PAGE = 8;

/** The selected page of the list. It stays the same when the user leaves the screen and returns. */
let requestedPage = 0;

function renderBucketRow(
  { b, inn, out }: InflowBucket,
  timeframe: AnalyticsTimeframe,
  formatAmount: FigureFormatter,
): Markup {
  const parts = html`${inn > 0 && renderNumberColoredBySign(formatAmount(inn, true))}${inn > 0 && out < 0 && ' · '}${out < 0 && renderNumberColoredBySign(formatAmount(out))}`;
  const net = html`<b>${renderNumberColoredBySign(formatAmount(inn + out, true))}</b>`;
  return html`<button type="button" class="row an-row" data-bucket="${b}">${renderCardRowContent(formatBucket(b, timeframe), parts, net)}</button>`;
}

function renderBucketList(
  buckets: readonly InflowBucket[],
  timeframe: AnalyticsTimeframe,
  formatAmount: FigureFormatter,
): Markup {
  if (buckets.length === 0) return renderNoDataMessage('За период денег извне не поступало.');
  const { page, pages, shown: visibleBuckets } = paginate(buckets.toReversed(), requestedPage, ROWS_PER_PAGE);
  const rows = visibleBuckets.map((bucket) => renderBucketRow(bucket, timeframe, formatAmount));
  return html`<div class="rows an-list">${rows}</div>${renderPagination(page, pages, buckets.length, ROWS_PER_PAGE)}`;
}

export const inflowCard: AnalyticsCard = {
  id: 'inflow',
  title: () => 'Приток денежных средств',
  help: HELP,
  build(cardContext) {
    const { period, dayViews, rebuild } = cardContext;
    const timeframe = findValidChoice(INFLOW_TIMEFRAMES, getAnalyticsSetting('inflowTf')) ?? 'M';
    const currency = getCardCurrency(cardContext.id);
    const formatAmount = createAmountFormatter(currency);
    const conversion: InflowConversion = {
      all: dayViews,
      cur: currency,
      convert: convertDollars,
      ratesThen: getRatesOfPastDay,
    };
    const buckets = sumDepositsAndWithdrawalsByBucket(conversion, engine.flowItems(null, null), period, timeframe);
    const deposited = sum(buckets, ({ inn }) => inn);
    const withdrawn = sum(buckets, ({ out }) => out);

    const totals = renderCaptionedValueGrid([
      [T('Пришло'), html`<span class="pos">+${formatAmount(deposited)}</span>`],
      [T('Выведено'), renderNumberColoredBySign(formatAmount(withdrawn))],
    ]);
    const controls = renderCardControls(
      renderTimeframeButtons(timeframe, 'choice', INFLOW_TIMEFRAMES),
      renderPeriodDropdown(period),
    );
    // Without an exchange rate the totals are unknown, not zero, so they are left out.
    const totalsAndList =
      convertDollars(1, null, currency) !== null &&
      html`${totals}${renderBucketList(buckets, timeframe, formatAmount)}`;
    setInnerHtml(cardContext.body, html`${controls}${SHORT_PLOT_PLACEHOLDER}${totalsAndList}`);
    bindSettingButtons(cardContext, 'inflowTf', () => (requestedPage = 0));
    bindButtonClicks(cardContext.body, cardContext.signal, {
      bucket: (bucket) => openInflowItemList(bucket, { ...conversion, timeframe, period, onChange: rebuild }),
      page(index) {
        requestedPage = Number(index);
        rebuild();
      },
    });

    const chart = createBucketChart(cardContext, {
      buckets,
      timeframe,
      formatAmount,
      label: T('Приток'),
      getAmount: ({ inn, out }) => inn + out,
      periodTotal: { caption: T('Приток за период'), sum: deposited + withdrawn },
    });
    return { redraw: () => chart.draw() };
  },
};
