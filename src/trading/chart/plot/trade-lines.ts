/**
 * The prices that have a label on the chart: the position, its orders, its liquidation price, and the prices typed into
 * the trading window.
 */
import { T } from '../../../foundation/i18n';
import { formatQuantity } from '../../../foundation/text/numbers';
import { getProfitAtPrice } from '../../account/margin';
import {
  PAPER_TRADING_COLORS,
  getDirectionName,
  getOrderKindName,
  getBuyOrSellVerb,
  formatSignedDollars,
  getProfitClass,
  getPendingOrderTypeName,
} from '../../account/texts';
import type { Order, Position } from '../../account/types';
import type { PriceField, ChartTradingService } from '../chart-trading-service';

export interface TradeLine {
  id: string;
  kind: 'pos' | 'order' | 'liq' | 'draft';
  price: number;
  color: string;
  text: string;
  val: string;
  cls?: string;
  /** Whether the order's price follows a horizontal line that the user has drawn. */
  followsDrawnLine?: boolean;
  order?: Order;
  field?: PriceField;
}

function createResultText(dollars: number | null): Pick<TradeLine, 'val' | 'cls'> {
  return dollars === null ? { val: '' } : { val: formatSignedDollars(dollars), cls: getProfitClass(dollars) };
}

function createPositionLine(position: Position, currentPrice: number | null): TradeLine {
  const text = `${getDirectionName(position)} ${formatQuantity(Math.abs(position.qty))}`;
  const color = position.qty > 0 ? PAPER_TRADING_COLORS.pos : PAPER_TRADING_COLORS.neg;
  return {
    id: 'pos',
    kind: 'pos',
    price: position.avg,
    color,
    text,
    ...createResultText(currentPrice && getProfitAtPrice(position, currentPrice)),
  };
}

function createOrderLine(order: Order, position: Position | null): TradeLine {
  const { id, role, side, qty } = order;
  const price = order['_drag'] ?? order.price ?? 0;
  const text = `${role?.toUpperCase() ?? `${getBuyOrSellVerb(side)} ${getPendingOrderTypeName(order)}`} ${formatQuantity(qty)}`;
  const expectedProfit =
    order.reduce && position ? getProfitAtPrice(position, price) * Math.min(1, qty / Math.abs(position.qty)) : null;
  const linked = Boolean(order.draw);
  return {
    id,
    kind: 'order',
    price,
    color: PAPER_TRADING_COLORS[role ?? side],
    text,
    ...createResultText(expectedProfit),
    followsDrawnLine: linked,
    order,
  };
}

function createDraftLines(tradingService: ChartTradingService): TradeLine[] {
  const { type } = tradingService.state;
  const fields: PriceField[] = type === 'market' ? ['tp', 'sl'] : ['price', 'tp', 'sl'];
  return fields.flatMap((field): TradeLine[] => {
    const price = tradingService.parseDraftField(field);
    const [text, color] =
      field === 'price'
        ? [getOrderKindName(type), PAPER_TRADING_COLORS.buy]
        : [field.toUpperCase(), PAPER_TRADING_COLORS[field]];
    return price
      ? [{ id: `draft:${field}`, kind: 'draft', price, color, text, val: tradingService.fmt(price), field }]
      : [];
  });
}

export function getTradeLines(tradingService: ChartTradingService, withDrafts: boolean): TradeLine[] {
  const { account, key } = tradingService;
  const position = account.position(key);
  const lines = account.openOrders(key).map((order) => createOrderLine(order, position));
  if (position) lines.unshift(createPositionLine(position, tradingService.price));
  const price = tradingService.getShownLiquidationPrice(key);
  if (price)
    lines.push({
      id: 'liq',
      kind: 'liq',
      price,
      color: PAPER_TRADING_COLORS.liq,
      text: T('Ликвидация'),
      val: tradingService.fmt(price),
    });
  return withDrafts ? [...lines, ...createDraftLines(tradingService)] : lines;
}
