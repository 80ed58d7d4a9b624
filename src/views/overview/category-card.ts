/** The card of one category. By default this is the cash fund, which pays for purchases. */
import { formatMoneyInCurrency } from '../../app/kit/format-money';
import { vc } from '../../app/vc';
import { charts } from '../../charts/charts';
import type { Category, LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import {
  calculateAssetWeightsInCategory,
  calculateCategoryValueInDollars,
  isCashFundCategory,
  type AssetWeight,
  getOverviewCardCategory,
  type CategoryValueOnDay,
  listRecentDailyCategoryValues,
} from './category-value';
import { drawSparkline } from './sparkline';
import { addSparklineTooltip } from '../../foundation/ui/tips/sparkline-tooltips';
import { $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { formatDate } from '../../foundation/time/date-text';
import { getSignClass } from '../../foundation/helpers';
import { formatPercent, getFormattedNumberSign } from '../../foundation/text/numbers';

const MAX_BAR_PARTS = 6;
const MAX_LEGEND_PARTS = 2;

function formatShare(share: number): string {
  return share >= 0.995 ? '100%' : share < 0.01 ? '<1%' : formatPercent(share, 0, false);
}

function renderAssetShares(assetShares: readonly AssetWeight[]): Markup {
  const bar = assetShares
    .slice(0, MAX_BAR_PARTS)
    .map(({ weight: share, color }) => html`<i style="width:${(share * 100).toFixed(1)}%;background:${color}"></i>`);
  const legend = assetShares
    .slice(0, MAX_LEGEND_PARTS)
    .map(
      ({ ticker, weight: share, color }) =>
        html`<span><i style="background:${color}"></i>${ticker} <b class="num">${formatShare(share)}</b></span>`,
    );
  const hiddenCount = assetShares.length - MAX_LEGEND_PARTS;
  const legendOrNote = assetShares.length > 0 ? legend : html`<span class="hint">${T('Пусто')}</span>`;
  return html`<div class="kpi-m" data-category><div class="mix">${bar}</div><p class="legend">${legendOrNote}${hiddenCount > 0 && html`<span class="hint">+${hiddenCount}</span>`}</p></div>`;
}

/**
 * Returns the category's value on a day in the display currency, at the exchange rate of that day. Returns NaN if the
 * rate is unknown.
 */
function getDisplayedValue({ value, view }: CategoryValueOnDay): number {
  return vc.conv(value, view) ?? NaN;
}

function renderMonthlyChange(days: readonly CategoryValueOnDay[], currency: string): Markup | false {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last || days.length < 2) return false;
  const text = formatMoneyInCurrency(currency, getDisplayedValue(last) - getDisplayedValue(first), {
    dec: getDecimals(currency),
    sign: true,
  });
  return html`<p class="kpi-d">${T('За 30 дней')} <b class="num ${getSignClass(getFormattedNumberSign(text))}">${text}</b></p>`;
}

function renderCategoryCard(
  category: Category,
  days: readonly CategoryValueOnDay[],
  live: LiveView,
  currency: string,
): Markup {
  const value = vc.money(calculateCategoryValueInDollars(category, live), live, currency, {
    dec: getDecimals(currency),
  });
  return html`<p class="kpi-l"><span data-category>${T(category.name)}</span><button type="button" class="icon-btn sm" data-kpipick aria-label="${T('Выбрать категорию')}">${icon(isCashFundCategory(category) ? 'database' : 'layers')}</button></p>
    <p class="kpi-v fig" data-fit="12" data-category><span class="num">${value}</span></p>
    ${renderAssetShares(calculateAssetWeightsInCategory(category, live))}${renderMonthlyChange(days, currency)}`;
}

function getDecimals(currency: string): number {
  return currency === 'BTC' ? 5 : 2;
}

export function updateCategoryCard(host: HTMLElement, live: LiveView, currency: string): void {
  const category = getOverviewCardCategory();
  reconcileHtml(
    $('#kpi-fund-in', host),
    renderCategoryCard(category, listRecentDailyCategoryValues(category, live), live, currency),
  );
}

export function drawCategorySparkline(host: HTMLElement, live: LiveView, currency: string): void {
  const canvas = $<HTMLCanvasElement>('#kpi-fund-spark canvas', host);
  const theme = charts.theme();
  const days = listRecentDailyCategoryValues(getOverviewCardCategory(), live);
  const values = days.map(getDisplayedValue);
  const isKnown = values.length > 1 && values.every(Number.isFinite);
  drawSparkline(canvas, isKnown ? values : [], { color: theme.accent, decimals: getDecimals(currency) });
  addSparklineTooltip(canvas, (i) => {
    const day = days[i];
    const dec = getDecimals(currency);
    return day
      ? { t: day.d ? formatDate(day.d, 'short') : T('Сегодня'), v: vc.money(day.value, day.view, undefined, { dec }) }
      : null;
  });
}
