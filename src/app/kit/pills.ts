/** Small signed figures: how much something has changed. */
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { util } from '../../foundation/util';
import { type Amount, cents, money, type OfDay } from './money-shown';

const UNKNOWN = html`<span class="pill num">—</span>`;

function pill(sign: number, text: string): Markup {
  return html`<span class="pill num ${util.signClass(sign)}">${sign !== 0 && icon(sign > 0 ? 'chevU' : 'chevD')}${text}</span>`;
}

/** The sign is that of the exact value, so a small loss never looks like none. */
export function pctPill(fraction: Amount): Markup {
  if (fraction == null || !Number.isFinite(fraction)) return UNKNOWN;
  const sign = fraction > 0 ? '+' : fraction < 0 ? util.MINUS : '';
  return pill(fraction, sign + util.pct(Math.abs(fraction), 2, false));
}

export function moneyPill(usd: Amount, view?: OfDay, cur?: string): Markup {
  if (usd == null || !Number.isFinite(usd)) return UNKNOWN;
  const sign = cents(usd);
  return pill(sign, money(usd, view, cur, { sign: sign > 0 }));
}
