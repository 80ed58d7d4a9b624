/** The controls above the chart of an instrument, and the text below the chart. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { $, setText } from '../../../foundation/ui/elements';
import {
  renderFullscreenButton,
  renderTradeMarksButton,
  renderChartTimeframeButtons,
  renderChartToolButton,
  renderChartTypeButtons,
} from '../chart-controls';
import { LINE_COLOURS } from '../annotations/reference-lines';
import { hasOperationsWithAssets } from '../annotations/trade-marks';
import { getChartTimeframeLabel } from '../timeframes';
import type { AssetChart } from './asset-chart';

export function renderAssetChartControls(
  widget: AssetChart,
  extensionButtons: readonly (Markup | undefined)[],
): Markup {
  const { state, source, opts } = widget;
  const venue = html`<button type="button" class="ui-pick tv-venue" data-avenue title="${T('Биржа графика')}" aria-haspopup="listbox" aria-expanded="false">${icon('bank')}<span></span>${icon('chevD')}</button>`;
  const tools = [
    renderChartTypeButtons(state.type, 'atype2'),
    hasOperationsWithAssets(widget.markIds) && renderTradeMarksButton('amarks'),
    widget.kit && renderChartToolButton('aalert', T('Оповещение'), icon('bell')),
    ...extensionButtons,
    source.average && venue,
    !opts.fullscreen && renderFullscreenButton('afs'),
  ];
  const chip =
    widget.avgFn &&
    html`<button type="button" class="tv-avg" style="--c:${LINE_COLOURS.average}" data-aavg aria-pressed="${String(state.avg)}" hidden>${T('Средняя цена покупки')} <b class="num"></b></button>`;
  return html`<div class="tv-bar tv-asset">${renderChartTimeframeButtons(state.tf, 'atf', candles.TF_LIST)}<div class="tv-tools">${tools}</div>${chip}</div>`;
}

/** Updates the price on the button. Hides the button during a replay, and if there is no average purchase price. */
export function updateAveragePurchasePriceButton({
  avgFn: getAveragePrice,
  fmt: formatPrice,
  host: container,
  replay,
}: AssetChart): void {
  const button = $('[data-aavg]', container);
  const averagePrice = (!replay && getAveragePrice?.()) || 0;
  if (!button) return;
  button.hidden = !(averagePrice > 0);
  if (averagePrice > 0) setText($('b', button), formatPrice(averagePrice));
}

/**
 * Returns the text below the chart, which names the source of the prices and the timeframe. `tradesExchange` is the
 * exchange whose trades make the one-second candles; it is empty until the first trade has arrived, and isn't used for
 * other timeframes.
 */
export function getDataSourceAndTimeframeText({ source, state }: AssetChart, tradesExchange: string): string {
  const label = getChartTimeframeLabel(state.tf);
  if (state.tf === '1s') return `${ex.name(tradesExchange || 'okx')} · ${T('сделки в реальном времени')} · ${label}`;
  if (source.venue && source.shown.fallback)
    return `${ex.geoText(source.venue.ex)}. ${T('Показана средняя цена бирж')} · ${label}`;
  return `${source.label()} · ${label}`;
}

export function renderChartFooter(text: string, hasTradingViewButton: boolean): Markup {
  const offer = hasTradingViewButton && html` <button type="button" class="mini">${T('Виджет TradingView')}</button>`;
  return html`${text}${offer}`;
}
