/** What the picture of a purchase or a sale is drawn from. Nothing of it is stored but the two ticks. */
import { engine } from '../../diary/engine';
import type { TradeResult } from '../../diary/figures/cost-basis';
import type { Day, Operation } from '../../diary/types';
import { type Color, sanitizeColor } from '../../foundation/pictures/colors';
import { livePrice } from '../draft/market-price';

/** What the person lets a card tell. With both off it names no quantity and no sum. */
export interface TradeCardVisibility {
  /** What the trade was worth, and its quantity. */
  cost: boolean;
  /** The result in dollars, beside the percent. */
  pnl: boolean;
}

export interface SaleResult extends TradeResult {
  /** Made from today's average price, which later purchases have changed. */
  approx?: true;
}

export interface TradeCardData {
  op: Operation;
  sell: boolean;
  ticker: string;
  /** Empty when it is the ticker. */
  name: string;
  color: Color;
  d: Day;
  time: string | null;
  qty: number;
  price: number;
  sum: number;
  /** The units that a purchase brought, and those that a sale took. */
  got: number | null;
  gave: number | null;
  /** The money paid or received. */
  total: number;
  res: SaleResult | null;
  show: TradeCardVisibility;
}

export interface DisplayedTradeResult {
  pnl: number;
  pct: number | null;
  approx?: boolean;
  /** Of a purchase: the price at which it was worked out. */
  now?: number;
}

export function cardShow(): TradeCardVisibility {
  const stored = engine.get()?.settings.cardShow as
    | Partial<Record<keyof TradeCardVisibility, unknown>>
    | null
    | undefined;
  return { cost: stored?.cost === true, pnl: stored?.pnl === true };
}

/** The engine keeps no result for a sale inside imported history. */
function saleResult(op: Operation): SaleResult | null {
  const kept = engine.tradeResult(op.id);
  if (kept) return kept;
  const avg = engine.avgPrice(op.asset ?? '');
  return avg === null ? null : { ...engine.saleResult(op, engine.tradeUnits(op), avg), approx: true };
}

/** Null for whatever is no purchase and no sale. */
export function tradeCardData(id: string): TradeCardData | null {
  const op = engine.get()?.ops.find((each) => each.id === id);
  if (op?.type !== 'buy' && op?.type !== 'sell') return null;
  const asset = engine.asset(op.asset);
  const sell = op.type === 'sell';
  const [qty, price] = [Number(op.qty) || 0, Number(op.price) || 0];
  const units = engine.tradeUnits(op);
  return {
    op,
    sell,
    ticker: asset?.ticker ?? op.asset ?? '',
    name: asset?.name && asset.name !== asset.ticker ? asset.name : '',
    color: sanitizeColor(asset?.color, '#2F80FF'),
    d: op.d,
    time: engine.opTime(op),
    qty,
    price,
    sum: qty * price,
    got: sell ? null : units,
    gave: sell ? units : null,
    total: engine.tradeMoney(op),
    res: sell ? saleResult(op) : null,
    show: cardShow(),
  };
}

/** A sale's result is settled; a purchase's follows the price of this moment. */
export function tradeCardResult(data: TradeCardData): DisplayedTradeResult | null {
  const { res } = data;
  if (data.sell) return res?.pnl == null ? null : { pnl: res.pnl, pct: res.pct, approx: res.approx === true };
  const now = livePrice(data.op.asset);
  const cost = data.total;
  if (!now || !(cost > 0)) return null;
  const pnl = (data.got ?? data.qty) * now - cost;
  return { pnl, pct: pnl / cost, now };
}
