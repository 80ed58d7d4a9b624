/** A chart of the rates at which dollars are sold and bought for a national currency. */
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { html, setInnerHtml } from '../../../foundation/text/markup';
import { reduceToLastValuePerBucket, createDayPoint, getChangeInPeriod } from '../figures/buckets';
import { getDollarBuyingRate, getDollarSellingRate } from '../figures/rates';
import type { AnalyticsCard } from '../parts/card';
import { getCardTimeframe, findValidChoice, getAnalyticsSetting } from '../parts/card-settings';
import {
  bindSettingButtons,
  renderCardControls,
  renderPeriodDropdown,
  renderTimeframeButtons,
} from '../parts/controls';
import { renderPeriodChangeRow, createExchangeRateFormatter } from '../parts/figure-markup';
import {
  createCardChart,
  SHORT_PLOT_PLACEHOLDER,
  addTimeframeToChartData,
  createChartViewForPeriod,
} from '../parts/card-chart';
import { vibrate } from '../../../foundation/ui/elements';
import { renderSegmentedControl } from '../../../foundation/ui/choices';

const RATE_SIDES = [
  { phrase: 'Продажа', color: '#22C97A', rateOf: getDollarSellingRate },
  { phrase: 'Покупка', color: '#F7931A', rateOf: getDollarBuyingRate },
] as const;

/**
 * The currencies to choose from. The diary always has rates of the ruble, but the ruble is offered only if the user has
 * selected it or has selected no other national currency.
 */
function listSelectableCurrencies(): string[] {
  const chosen = engine.fiatCodes().filter((code) => engine.curList().includes(code));
  return chosen.length > 0 ? chosen : ['RUB'];
}

export const exchangeRateCard: AnalyticsCard = {
  id: 'fx',
  title: () => 'Курс валюты: продажа и покупка',
  build(cardContext) {
    const { period, dayViews } = cardContext;
    const offered = listSelectableCurrencies();
    const currency = findValidChoice(offered, getAnalyticsSetting('anFxCur')) ?? offered[0] ?? 'RUB';
    const timeframe = getCardTimeframe(cardContext.id);
    const formatAmount = createExchangeRateFormatter(currency);
    const lines = RATE_SIDES.map(({ phrase, color, rateOf }) => {
      const points = dayViews.map((view) => createDayPoint(view.d, rateOf(view, currency)));
      return { name: T(phrase), color, points, change: getChangeInPeriod(points, period.from, period.to) };
    });

    const pairs = offered.map((code) => [code, `USD/${code}`] as const);
    const pair =
      pairs.length > 1
        ? renderSegmentedControl(pairs, currency, 'choice')
        : html`<span class="an-pair">USD/${currency}</span>`;
    const rows = lines.map((line) => line.change && renderPeriodChangeRow(line, line.change, formatAmount));
    const summary = lines[0]?.change && html`<div class="rows an-list">${rows}</div>`;
    setInnerHtml(
      cardContext.body,
      html`${renderCardControls(renderTimeframeButtons(timeframe), pair, renderPeriodDropdown(period))}${SHORT_PLOT_PLACEHOLDER}${summary}`,
    );
    bindSettingButtons(cardContext, 'anFxCur', vibrate);

    const series = lines.map(({ name, color, points }) => ({
      name,
      color,
      points: reduceToLastValuePerBucket(points, timeframe),
    }));
    const chart = createCardChart(
      cardContext,
      addTimeframeToChartData(timeframe, { series, fmt: (value) => formatAmount(value) }),
      createChartViewForPeriod(period),
    );
    return { redraw: () => chart.draw() };
  },
};
