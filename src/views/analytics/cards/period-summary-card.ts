/** A table of ten key figures of a period, such as its return and its largest drawdown. */
import { renderReturnInfoButton, getPeriodReturn } from '../../../app/kit/period-return';
import { explainOperationsBeforeFirstValuedDay } from '../../../app/kit/valuation-start';
import { engine } from '../../../diary/engine';
import type { DayResult, PeriodStats } from '../../../diary/figures/returns';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import type { AnalyticsCard, AnalyticsData, HelpParagraphs } from '../parts/card';
import { getCardCurrency, getCardPeriod } from '../parts/card-settings';
import { renderNextCurrencyButton, renderCardControls, renderPeriodButtons } from '../parts/controls';
import {
  renderCaptionedValueGrid,
  createAmountFormatter,
  type FigureFormatter,
  renderNoDataMessage,
  renderNumberColoredBySign,
} from '../parts/figure-markup';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { formatPercent } from '../../../foundation/text/numbers';
import { formatDateWithYearUnlessCurrent } from '../../../foundation/time/date-text';

const HELP: HelpParagraphs = [
  [
    'Доходность (TWR).',
    'Результат вложений за период без влияния пополнений и выводов: доходности дней перемножаются.',
  ],
  [
    'Доход за период.',
    'Изменение стоимости минус пополнения и плюс выводы — сколько заработал (или потерял) сам портфель.',
  ],
  ['Пополнения − выводы.', 'Сколько денег пришло извне за период за вычетом выведенных.'],
  ['Макс. просадка.', 'Самое глубокое падение от предыдущего максимума внутри периода.'],
  ['Лучший и худший день.', 'Дни с наибольшей и наименьшей доходностью.'],
  ['Волатильность.', 'Разброс дневных доходностей, пересчитанный на год: чем больше, тем сильнее колебания.'],
  ['Валюта.', 'Нажмите на сумму «Средний капитал» — сводка покажется в следующей выбранной валюте.'],
];

function renderDayResult({ d, ret }: DayResult): Markup {
  return html`${renderNumberColoredBySign(formatPercent(ret))}<small> · ${formatDateWithYearUnlessCurrent(d)}</small>`;
}

function renderStats(periodStats: PeriodStats, formatAmount: FigureFormatter): Markup {
  const averageCapital = formatAmount(periodStats.base);
  return renderCaptionedValueGrid([
    [
      html`${T('Доходность на вложения')}${renderReturnInfoButton()}`,
      renderNumberColoredBySign(formatPercent(getPeriodReturn(periodStats))),
    ],
    [T('Доходность (TWR)'), renderNumberColoredBySign(formatPercent(periodStats.twr))],
    [T('Доход за период'), renderNumberColoredBySign(formatAmount(periodStats.pnl, true))],
    [T('Пополнения − выводы'), formatAmount(periodStats.flows, true)],
    [T('Средний капитал'), engine.curList().length > 1 ? renderNextCurrencyButton(averageCapital) : averageCapital],
    [T('Макс. просадка'), renderNumberColoredBySign(formatPercent(periodStats.maxDd))],
    [T('Лучший день'), renderDayResult(periodStats.best)],
    [T('Худший день'), renderDayResult(periodStats.worst)],
    [T('Дней роста / падения'), `${periodStats.pos} / ${periodStats.neg}`],
    [T('Волатильность (год.)'), formatPercent(periodStats.vol * Math.sqrt(365), 1, false)],
  ]);
}

/**
 * Renders the card's content when there are no figures in the selected currency. If there are figures in dollars, only
 * exchange rates are missing, so the button for switching the currency stays.
 */
function renderNoData(currency: string, dollarStats: PeriodStats | null): Markup {
  return html`${renderNoDataMessage('Нет данных')}${dollarStats && html`<p class="an-nothing">${renderNextCurrencyButton(currency)}</p>`}`;
}

export const periodSummaryCard: AnalyticsCard = {
  id: 'stats',
  title: () => 'Сводка за период',
  help: HELP,
  build(cardContext) {
    const refresh = ({ live }: AnalyticsData): void => {
      const period = getCardPeriod(cardContext.id);
      const currency = getCardCurrency(cardContext.id);
      const getStatsIn = (code: string): PeriodStats | null => engine.stats(period.from, period.to, live, code);
      const periodStats = getStatsIn(currency);
      const content = periodStats
        ? renderStats(periodStats, createAmountFormatter(currency))
        : renderNoData(currency, getStatsIn('USD'));
      const startNote = explainOperationsBeforeFirstValuedDay(period.from);
      reconcileHtml(
        cardContext.body,
        html`${renderCardControls(renderPeriodButtons(period))}${content}${startNote && html`<p class="hint">${startNote}</p>`}`,
      );
    };
    refresh(cardContext);
    return { refresh };
  },
};
