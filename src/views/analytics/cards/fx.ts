/** The two lines of the chart: the selling rate and the buying rate of a currency. */
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { html, setInnerHtml } from '../../../foundation/text/markup';
import { byTf, createDayPoint, ends } from '../figures/buckets';
import { getBuyingRate, getSellingRate } from '../figures/rates';
import type { AnalyticsCard } from '../parts/card';
import { cardTf, findOfferedCode, getAnalyticsSetting } from '../parts/card-settings';
import { bindSettingButtons, renderControls, periodDrop, tfBar } from '../parts/controls';
import { renderChangeRow, createRateFormatter } from '../parts/pieces';
import { plot, SHORT_PLOT_PLACEHOLDER, withTimeframe, viewFor } from '../parts/plot';
import { haptic } from '../../../foundation/ui/elements';
import { seg } from '../../../foundation/ui/choices';

const SIDES = [
  { phrase: 'Продажа', color: '#22C97A', rateOf: getSellingRate },
  { phrase: 'Покупка', color: '#F7931A', rateOf: getBuyingRate },
] as const;

/**
 * The currencies to choose from. The diary always has rates of the ruble, but the ruble is offered only if the user has
 * selected it or has selected no other national currency.
 */
function offeredCurrencies(): string[] {
  const chosen = engine.fiatCodes().filter((code) => engine.curList().includes(code));
  return chosen.length > 0 ? chosen : ['RUB'];
}

export const fx: AnalyticsCard = {
  id: 'fx',
  title: () => 'Курс валюты: продажа и покупка',
  build(cardContext) {
    const { period, all: dayViews } = cardContext;
    const offered = offeredCurrencies();
    const currency = findOfferedCode(offered, getAnalyticsSetting('anFxCur')) ?? offered[0] ?? 'RUB';
    const timeframe = cardTf(cardContext.id);
    const formatAmount = createRateFormatter(currency);
    const lines = SIDES.map(({ phrase, color, rateOf }) => {
      const points = dayViews.map((view) => createDayPoint(view.d, rateOf(view, currency)));
      return { name: T(phrase), color, points, change: ends(points, period.from, period.to) };
    });

    const pairs = offered.map((code) => [code, `USD/${code}`] as const);
    const pair = pairs.length > 1 ? seg(pairs, currency, 'choice') : html`<span class="an-pair">USD/${currency}</span>`;
    const rows = lines.map((line) => line.change && renderChangeRow(line, line.change, formatAmount));
    const summary = lines[0]?.change && html`<div class="rows an-list">${rows}</div>`;
    setInnerHtml(
      cardContext.body,
      html`${renderControls(tfBar(timeframe), pair, periodDrop(period))}${SHORT_PLOT_PLACEHOLDER}${summary}`,
    );
    bindSettingButtons(cardContext, 'anFxCur', haptic);

    const series = lines.map(({ name, color, points }) => ({ name, color, points: byTf(points, timeframe) }));
    const chart = plot(
      cardContext,
      withTimeframe(timeframe, { series, fmt: (value) => formatAmount(value) }),
      viewFor(period),
    );
    return { redraw: () => chart.draw() };
  },
};
