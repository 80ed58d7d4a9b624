/**
 * The data of a trade card: the picture of a purchase or sale that users can share. Only the user's choice of visible
 * amounts is stored.
 */
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import { engine } from '../../diary/engine';
import type { AssetSaleResult } from '../../diary/figures/cost-basis';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Day, Operation } from '../../diary/types';
import { type Color, sanitizeColor } from '../../foundation/pictures/colors';
import { getLatestAssetPriceInDollars } from '../draft/market-price';
import { findMissedSplits } from '../missed-splits';

/** Which amounts a trade card shows in addition to the price of one unit and the result in per cent. */
export interface TradeCardVisibility {
  /** Whether the card shows the quantity and the value of the trade. */
  cost: boolean;
  /** Whether the card shows the result in dollars, and not only in per cent. */
  pnl: boolean;
}

export interface SaleResult extends AssetSaleResult {
  /**
   * Whether the result is approximate, because it was calculated from the current average purchase price and not from
   * the one at the time of the sale.
   */
  approx?: true;
}

export interface TradeCardData {
  op: Operation;
  sell: boolean;
  ticker: string;
  /** The asset's name; empty if the asset has none or if it is the same as the ticker. */
  name: string;
  color: Color;
  d: Day;
  time: string | null;
  qty: number;
  price: number;
  sum: number;
  /** The units that a purchase added; null for a sale. */
  got: number | null;
  /** The units that a sale removed; null for a purchase. */
  gave: number | null;
  /** What a purchase cost including its fee, or what a sale brought after its fee, in dollars. */
  total: number;
  res: SaleResult | null;
  show: TradeCardVisibility;
}

export interface DisplayedTradeResult {
  pnl: number;
  pct: number | null;
  approx?: boolean;
  /** The asset's current price in dollars; missing for a sale. */
  now?: number;
}

/** Returns which amounts the user has chosen to show on trade cards. All are hidden by default. */
export function getAmountsShownOnTradeCard(): TradeCardVisibility {
  const stored = engine.get()?.settings.cardShow as
    | Partial<Record<keyof TradeCardVisibility, unknown>>
    | null
    | undefined;
  return { cost: stored?.cost === true, pnl: stored?.pnl === true };
}

/**
 * Returns the result of a sale. For sales up to the day of the last imported report the diary has no result, so it is
 * estimated from the current average purchase price. Null if there is no average price.
 */
function getSaleResult(op: Operation): SaleResult | null {
  const storedResult = engine.tradeResult(op.id);
  if (storedResult) return storedResult;
  const averagePrice = engine.avgPrice(op.asset ?? '');
  return averagePrice === null ? null : { ...engine.saleResult(op, engine.tradeUnits(op), averagePrice), approx: true };
}

/** Returns the data of an operation's card, or null if there is no purchase or sale with this id. */
export function getTradeCardData(operationId: string): TradeCardData | null {
  const op = engine.get()?.ops.find((each) => each.id === operationId);
  if (op?.type !== 'buy' && op?.type !== 'sell') return null;
  const asset = engine.asset(op.asset);
  const sell = op.type === 'sell';
  // A purchase is compared with the current price, so it is shown in today's shares if the share was split since.
  const { splits } = requireComputedDiary().index;
  const ratio = sell ? 1 : splits.getRatioBetween(op.asset ?? '', op.d, AFTER_ALL_DAYS);
  const [qty, price] = [(Number(op.qty) || 0) * ratio, (Number(op.price) || 0) / ratio];
  const units = engine.tradeUnits(op) * ratio;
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
    res: sell ? getSaleResult(op) : null,
    show: getAmountsShownOnTradeCard(),
  };
}

/**
 * Returns the final result of a sale, or the result of a purchase at the current price. Null if the cost or the price
 * isn't known, or if the diary lacks a split of the share after the purchase. The price is that of a new share then, and
 * the quantity that of the old ones.
 */
export function getTradeCardResult(data: TradeCardData): DisplayedTradeResult | null {
  const { res } = data;
  if (data.sell) return res?.pnl == null ? null : { pnl: res.pnl, pct: res.pct, approx: res.approx === true };
  const asset = engine.asset(data.op.asset);
  const now = getLatestAssetPriceInDollars(data.op.asset);
  const cost = data.total;
  if (!now || !(cost > 0) || (asset && findMissedSplits(asset).some(({ d }) => d > data.d))) return null;
  const pnl = (data.got ?? data.qty) * now - cost;
  return { pnl, pct: pnl / cost, now };
}
