/** Formats an account's name, orders and fills, and creates its lines on a chart. */
import type { ValueFormatter, ReferenceLine } from '../../charts/model/types';
import { T } from '../../foundation/i18n';
import { formatMoney } from '../../foundation/text/money';
import { formatPrice, formatQuantity, getFormattedNumberSign } from '../../foundation/text/numbers';
import type { PaperAccount } from './account';
import type { QuantityOrMarginUnit } from './amounts';
import { getProfitAtPrice } from './margin';
import { isPositiveNumber } from './record';
import type { Fill, Order, OrderType, Position, MaybePrice, BracketRole, Side } from './types';

/** The colours of a paper account's positions and orders on a chart. They are the same in every theme. */
export const PAPER_TRADING_COLORS = {
  pos: '#22C97A',
  neg: '#FF4D5E',
  tp: '#2BD9C5',
  sl: '#FF8A3D',
  buy: '#3D8BFF',
  sell: '#E040FB',
  liq: '#FF3B5C',
} as const;

export function getPaperAccountName({ kind }: PaperAccount): string {
  return kind === 'replay' ? T('Симулятор торговли') : T('Демотрейдинг');
}

export function formatSignedDollars(dollars: number): string {
  return formatMoney(dollars, 'USD', { sign: true });
}

export function getSideName(side: Side): string {
  return side === 'buy' ? T('Покупка') : T('Продажа');
}

export function getBuyOrSellVerb(side: Side): string {
  return side === 'buy' ? T('Купить') : T('Продать');
}

export function getDirectionName({ qty }: Position): string {
  return qty > 0 ? T('Лонг') : T('Шорт');
}

export function getOrderKindName(kind: BracketRole | OrderType): string {
  if (kind === 'tp') return T('Тейк-профит');
  if (kind === 'sl') return T('Стоп-лосс');
  return kind === 'limit' ? T('Лимит') : kind === 'stop' ? T('Стоп') : T('Рыночный');
}

/** Returns the name of a pending order's type in the form that follows "buy" or "sell". */
export function getPendingOrderTypeName({ type }: Order): string {
  return type === 'limit' ? T('лимит') : T('стоп');
}

/** Returns the message that an order was executed or a position liquidated, with the profit or loss if there is one. */
export function createFillMessage({ side, qty, title, price, pnl, liq }: Fill): string {
  const isBought = side === 'buy';
  const made = { q: formatQuantity(qty), t: title ?? '', p: formatPrice(price) };
  const text = liq
    ? T('{s}: {q} {t} по {p}', { s: isBought ? T('Ликвидация шорта') : T('Ликвидация лонга'), ...made })
    : T('Исполнено: {s} {q} {t} по {p}', { s: isBought ? T('покупка') : T('продажа'), ...made });
  return pnl ? `${text} · ${T('результат {v}', { v: formatSignedDollars(pnl) })}` : text;
}

/**
 * Returns the message about an order that was cancelled when its price was reached, because there were too few free
 * funds.
 */
export function getUnaffordableOrderText(order: Order, reason: string): string {
  return `${getBuyOrSellVerb(order.side)} ${getPendingOrderTypeName(order)} ${formatQuantity(order.qty)} ${order.title} · ${reason}`;
}

function createPositionLine(position: Position, price: () => MaybePrice, format: ValueFormatter): ReferenceLine {
  const label = (last: number | null): string => {
    const givenPrice = price();
    const currentPrice = isPositiveNumber(givenPrice) ? givenPrice : last;
    const text = `${getDirectionName(position)} ${formatQuantity(Math.abs(position.qty))} · ${format(position.avg)}`;
    const result = getProfitAtPrice(position, currentPrice);
    return isPositiveNumber(currentPrice) ? `${text} · ${result >= 0 ? '+' : ''}${formatMoney(result)}` : text;
  };
  return { v: position.avg, color: position.qty > 0 ? PAPER_TRADING_COLORS.pos : PAPER_TRADING_COLORS.neg, label };
}

function createOrderLine(order: Order, format: ValueFormatter): ReferenceLine {
  const { role, side, qty } = order;
  const price = order.price ?? 0;
  const name = role ? getOrderKindName(role) : `${getSideName(side)} ${getPendingOrderTypeName(order)}`;
  return {
    v: order['_drag'] ?? price,
    color: PAPER_TRADING_COLORS[role ?? side],
    label: `${name} ${formatQuantity(qty)} · ${format(price)}`,
  };
}

/**
 * Returns the chart lines of one instrument's position and open orders. `price` is used to compute the position's
 * profit; by default this is the chart's last price. If `price` is a function, it is called at each drawing.
 * `hidesLabels` is set if the chart shows its own labels for these lines.
 */
export function createPaperAccountLines(
  account: PaperAccount | null,
  instrumentKey: string,
  price?: MaybePrice | (() => MaybePrice),
  priceFormatter?: ValueFormatter | null,
  hidesLabels = false,
): ReferenceLine[] {
  if (!account) return [];
  const format = priceFormatter ?? formatPrice;
  const position = account.position(instrumentKey);
  const chartLines = account.openOrders(instrumentKey).map((order) => createOrderLine(order, format));
  if (position)
    chartLines.unshift(createPositionLine(position, typeof price === 'function' ? price : () => price, format));
  for (const line of chartLines) line.noLabel = hidesLabels;
  return chartLines;
}

/** Returns the CSS class for a profit or loss. The rounded text decides, so that "$0.00" has no colour. */
export function getProfitClass(dollars: number): 'pos' | 'neg' | '' {
  const sign = getFormattedNumberSign(formatMoney(dollars));
  return sign > 0 ? 'pos' : sign < 0 ? 'neg' : '';
}

export function getOrderTypeChoices(): [type: OrderType, label: string][] {
  return [
    ['market', T('Рыночный')],
    ['limit', T('Лимитный')],
    ['stop', T('Стоп')],
  ];
}

export function getAmountUnitLabels(unit: QuantityOrMarginUnit): { button: string; field: string } {
  if (unit === 'qty') return { button: T('шт.'), field: T('Количество') };
  return unit === 'usd'
    ? { button: 'USDT', field: T('Сумма, USDT') }
    : { button: T('% депо'), field: T('Доля депозита, %') };
}
