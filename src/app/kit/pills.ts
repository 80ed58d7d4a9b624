/** Small coloured labels that show a change with its sign. */
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getFormattedNumberSign, formatPercent } from '../../foundation/text/numbers';
import { type Amount, formatConvertedDollars, type RatesOfDay } from './format-money';
import { getSignClass } from '../../foundation/helpers';

const UNKNOWN = html`<span class="pill num">—</span>`;

function pill(text: string): Markup {
  const sign = getFormattedNumberSign(text);
  return html`<span class="pill num ${getSignClass(sign)}">${sign !== 0 && icon(sign > 0 ? 'chevU' : 'chevD')}${text}</span>`;
}

/** A change in per cent. `fraction` is 0.025 for 2.5%. An unknown change is shown as "—". */
export function renderPercentPill(fraction: Amount): Markup {
  if (fraction == null || !Number.isFinite(fraction)) return UNKNOWN;
  return pill(formatPercent(fraction));
}

/** A change in dollars, converted to a currency, by default the display currency. An unknown change is shown as "—". */
export function renderMoneyPill(usd: Amount, view?: RatesOfDay, cur?: string): Markup {
  if (usd == null || !Number.isFinite(usd)) return UNKNOWN;
  return pill(formatConvertedDollars(usd, view, cur, { sign: true }));
}
