/** A chart of the portfolio's income in each day, week, month, quarter or year. */
import { getPeriodReturn } from '../../../app/kit/period-return';
import { engine } from '../../../diary/engine';
import type { PeriodStats } from '../../../diary/figures/returns';
import { translateWithMarkup, T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { formatBucket, isDayInPeriod } from '../figures/buckets';
import {
  calculateTimeWeightedReturn,
  getDayRangeIfBucketIsPartial,
  type PnlBucket,
  calculatePnlByBucket,
} from '../figures/income';
import type { AnalyticsCard, HelpParagraphs } from '../parts/card';
import { getCardCurrency, findValidChoice, getAnalyticsSetting, ANALYTICS_TIMEFRAMES } from '../parts/card-settings';
import { bindSettingButtons, renderCardControls, renderPeriodButtons, renderTimeframeButtons } from '../parts/controls';
import {
  renderAmountAndReturn,
  createAmountFormatter,
  renderScrollList,
  renderCardRow,
  renderNumberColoredBySign,
} from '../parts/figure-markup';
import { createBucketChart, PLOT_PLACEHOLDER } from '../parts/card-chart';
import { formatPercent } from '../../../foundation/text/numbers';
import { formatDate } from '../../../foundation/time/date-text';

const HELP: HelpParagraphs = [
  [
    'Что это.',
    'Доход портфеля за каждый день, неделю, месяц, квартал или год — столбики выше нуля означают рост, ниже — падение. Пополнения и выводы в доход не входят.',
  ],
  [
    'Таймфрейм.',
    'День — доход каждого дня. Неделя, месяц, квартал и год — сумма доходов за этот отрезок; в списке под графиком рядом с суммой — доходность на вложения в процентах.',
  ],
  [
    'Период.',
    'Кнопки над графиком задают период этой карточки. Над графиком — доход и доходность за весь период; пока вы держите палец на столбике — за него.',
  ],
  ['Валюта.', 'Нажмите на сумму над графиком, чтобы сменить валюту.'],
  ['Два пальца.', 'Зажмите график двумя пальцами — увидите изменение между ними.'],
];

function renderDayCounts({ pos, neg }: PeriodStats): Markup {
  const counts = { a: html`<b class="pos">${pos}</b>`, b: html`<b class="neg">${neg}</b>` };
  return html`<p class="hint an-note">${translateWithMarkup('Дней роста / падения: {a} / {b}', counts)}</p>`;
}

export const incomeCard: AnalyticsCard = {
  id: 'pnl',
  title: () => 'Доходность',
  help: HELP,
  build(cardContext) {
    const { period } = cardContext;
    const timeframe = findValidChoice(ANALYTICS_TIMEFRAMES, getAnalyticsSetting('pnlTf')) ?? 'D';
    const currency = getCardCurrency(cardContext.id);
    const formatAmount = createAmountFormatter(currency);
    const views = cardContext.dayViews.filter(({ d }) => isDayInPeriod(period, d));
    const buckets = calculatePnlByBucket(views, timeframe, currency);
    const periodStats = engine.stats(period.from, period.to, cardContext.live, currency);
    const getBucketReturn = (bucket: PnlBucket): number =>
      engine.mwr(bucket.views, currency).mwr ?? calculateTimeWeightedReturn(bucket, currency);

    const renderBucketRow = (bucket: PnlBucket): Markup => {
      const days = getDayRangeIfBucketIsPartial(bucket, timeframe, period)?.map((day) => formatDate(day, 'num'));
      const title = html`<span>${formatBucket(bucket.b, timeframe)}${days && html`<small class="hint"> · <span class="num">${days.join('–')}</span></small>`}</span>`;
      return renderCardRow(title, null, renderAmountAndReturn(formatAmount(bucket.pnl, true), getBucketReturn(bucket)));
    };
    const hasList = timeframe !== 'D' && buckets.length > 0;
    const list = hasList && renderScrollList(buckets.toReversed().map(renderBucketRow));
    setInnerHtml(
      cardContext.body,
      html`${renderCardControls(renderTimeframeButtons(timeframe, 'choice'), renderPeriodButtons(period))}${PLOT_PLACEHOLDER}${periodStats && renderDayCounts(periodStats)}${list}`,
    );
    bindSettingButtons(cardContext, 'pnlTf');

    const chart = createBucketChart(cardContext, {
      buckets,
      timeframe,
      formatAmount,
      label: T('Доход'),
      getAmount: (bucket) => bucket.pnl,
      renderBeside: (bucket) => renderNumberColoredBySign(formatPercent(getBucketReturn(bucket))),
      periodTotal: {
        caption: T('Доход за период'),
        sum: periodStats?.pnl ?? null,
        beside: periodStats && renderNumberColoredBySign(formatPercent(getPeriodReturn(periodStats))),
      },
    });
    return { redraw: () => chart.draw() };
  },
};
