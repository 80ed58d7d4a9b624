/** The tooltip of a trade's mark, and the pop-up with all trades of a candle. */
import { formatCrosshairTime } from '../../../charts/model/time-labels';
import type { ValueFormatter } from '../../../charts/model/types';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { sum } from '../../../foundation/lists';
import { html, type Markup } from '../../../foundation/text/markup';
import { formatMoney } from '../../../foundation/text/money';
import { formatQuantity } from '../../../foundation/text/numbers';
import { formatTime, getDayOfMoment } from '../../../foundation/time/clock';
import { formatDate } from '../../../foundation/time/date-text';
import { DAY, MINUTE } from '../../../foundation/time/durations';
import { getSideName, formatSignedDollars, getProfitClass } from '../../account/texts';
import type { Fill, Side } from '../../account/types';

export const SIDE_LETTERS: Readonly<Record<Side, string>> = { buy: 'B', sell: 'S' };

function joinParts(...parts: (string | false | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}

function getTradeText({ liq, side, qty, price }: Fill, formatPrice: ValueFormatter): string {
  return joinParts(liq && T('Ликвидация'), `${getSideName(side)} ${formatQuantity(qty)}`, formatPrice(price));
}

function getFeeText({ fee }: Fill): string {
  return T('комиссия {v}', { v: formatMoney(fee) });
}

function getResultText({ pnl }: Fill): string {
  return pnl ? T('результат {v}', { v: formatSignedDollars(pnl) }) : '';
}

/** Returns the tooltip of a trade's mark: side, quantity, price, fee, profit or loss, and time. */
export function getFillTooltip(fill: Fill, formatPrice: ValueFormatter): string {
  const when = `${formatDate(getDayOfMoment(fill.at), 'short')} ${formatTime(fill.at, false)}`;
  return joinParts(getTradeText(fill, formatPrice), getFeeText(fill), getResultText(fill), when);
}

function renderTotal(label: string, text: string, cls = ''): Markup {
  return html`<dt>${label}</dt><dd class="num ${cls}">${text}</dd>`;
}

function renderTotals(fills: readonly Fill[]): Markup {
  const traded = (side: Side): number => sum(fills, (fill) => (fill.side === side ? fill.qty : 0));
  const [bought, sold, result] = [traded('buy'), traded('sell'), sum(fills, ({ pnl }) => pnl)];
  const rows = [
    bought > 0 && renderTotal(T('Куплено'), formatQuantity(bought)),
    sold > 0 && renderTotal(T('Продано'), formatQuantity(sold)),
    renderTotal(T('Комиссии'), formatMoney(sum(fills, ({ fee }) => fee))),
    fills.some(({ pnl }) => pnl) && renderTotal(T('Результат'), formatSignedDollars(result), getProfitClass(result)),
  ];
  return html`<dl>${rows}</dl>`;
}

/** Renders the pop-up that lists a candle's trades and their totals. */
export function renderTradesInCandle(
  fillsInCandle: readonly Fill[],
  candleStart: number,
  candleLengthMs: number,
  formatPrice: ValueFormatter,
): Markup {
  const showsSeconds = candleLengthMs < MINUTE;
  const rows = fillsInCandle.map((fill) => {
    const result = fill.pnl !== 0 && html` · <span class="${getProfitClass(fill.pnl)}">${getResultText(fill)}</span>`;
    return html`<li><i class="${fill.side}">${SIDE_LETTERS[fill.side]}</i><span>${getTradeText(fill, formatPrice)}<small>${getFeeText(fill)}${result}</small></span><time class="num">${formatTime(fill.at, showsSeconds)}</time></li>`;
  });
  return html`<div class="ct-trades" role="dialog" aria-label="${T('Сделки на свече')}">
    <header><span><b>${T('Сделки на свече')}</b><small>${formatCrosshairTime(candleStart, candleLengthMs < DAY, showsSeconds)}</small></span>
      <button type="button" class="icon-btn sm" aria-label="${T('Закрыть')}">${icon('close')}</button></header>
    <ul>${rows}</ul>${renderTotals(fillsInCandle)}</div>`;
}
