import type { LiveView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { renderColorSwatch } from '../../../foundation/pictures/colors';
import { html, type Markup } from '../../../foundation/text/markup';
import { QZ } from '../../../foundation/qz';
import { getDisplayCurrency } from '../../rates/display-currency';
import { convertDollars, formatMoneyToCents } from '../format-money';
import type { AllocationSegment, AllocationDonutData } from './donut-data';
import { formatCompactAmount } from '../../../foundation/text/money';
import { formatPercent } from '../../../foundation/text/numbers';

export interface AllocationDonutStyle {
  /** The diameter of the ring in px. */
  size: number;
  /** The thickness of the ring in px. */
  thickness: number;
  hasLegendBelow: boolean;
  /**
   * Whether the legend shows amounts. If so, the total in the middle of the ring has all digits. Otherwise the total is
   * shortened.
   */
  hasAmounts: boolean;
  canOpenCategories: boolean;
}

function renderLegendRow(segment: AllocationSegment, live: LiveView, hasAmount: boolean): Markup {
  const { color, name, sub, value, share, cat, id } = segment;
  const amount = hasAmount && html`<b class="num">${formatMoneyToCents(value, live)}</b>`;
  const inner = html`${renderColorSwatch(color)}<span class="ell">${name}${sub && html` <small>${sub}</small>`}</span>${amount}<span class="num">${formatPercent(share, 1, false)}</span>`;
  if (cat !== undefined) return html`<li><button type="button" data-sdcat="${cat}">${inner}</button></li>`;
  return id === undefined
    ? html`<li><p>${inner}</p></li>`
    : html`<li><button type="button" data-sdasset="${id}">${inner}</button></li>`;
}

function renderDonutCentre({ total, openCategory }: AllocationDonutData, live: LiveView, hasAmounts: boolean): Markup {
  const cur = getDisplayCurrency();
  const figure = hasAmounts ? formatMoneyToCents(total, live) : formatCompactAmount(convertDollars(total, live), cur);
  return html`<div class="ring-c">${openCategory && html`<small class="ell">${T(openCategory.cat)}</small>`}<b class="fig" data-fit="10">${figure}</b></div>`;
}

export function renderAllocationDonut(data: AllocationDonutData, live: LiveView, style: AllocationDonutStyle): Markup {
  const { segments, openCategory } = data;
  const { size, thickness, canOpenCategories } = style;
  const hoverGrowth = canOpenCategories ? Math.max(4, Math.round(thickness * 0.25)) : 0;
  const hint = openCategory ? T('Нажмите — все категории') : T('Нажмите на категорию — её состав');
  const classes = ['struct', style.hasLegendBelow && 'stack', style.hasAmounts && 'sums', openCategory && 'inside']
    .filter(Boolean)
    .join(' ');
  const wayBack =
    openCategory &&
    html`<li><button type="button" data-sdback>${icon('chevL')}${renderColorSwatch(openCategory.color)}<span class="ell">${T(openCategory.cat)}</span></button></li>`;
  return html`<div class="${classes}" style="--sd-size:${size}px"><div class="ring ${canOpenCategories && 'opens'}" data-sdring ${canOpenCategories && html`title="${hint}"`}>${QZ.charts?.donut(segments, size, thickness, undefined, hoverGrowth)}${renderDonutCentre(data, live, style.hasAmounts)}</div>
    <ul class="struct-l">${wayBack}${segments.map((part) => renderLegendRow(part, live, style.hasAmounts))}</ul></div>`;
}
