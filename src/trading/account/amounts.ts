/**
 * Converts the amount of a trade between its units: units of the asset, dollars of margin, and percent of the deposit.
 */
import { round } from '../../foundation/helpers';
import type { PaperAccount } from './account';
import { isPositiveNumber, roundTo8Decimals, roundToSignificantDigits, getBuyOrSellSign } from './record';
import type { MaybePrice, GetPrice, Side } from './types';

export type QuantityOrMarginUnit = 'qty' | 'usd' | 'pct';

/**
 * The trade for which an amount is converted. If `side` is missing, the trade is treated as one that opens a new
 * position.
 */
export interface IntendedTrade {
  account: PaperAccount;
  key: string;
  price: MaybePrice;
  priceOf: GetPrice;
  side?: Side;
}

/** Compensates for the rounding error of a division, so that 20 isn't rounded down to 19.9999. */
const ROUNDING_TOLERANCE = 1 + 1e-14;

function roundDown(value: number, decimals: number): number {
  return roundTo8Decimals(Math.floor(value * 10 ** decimals * ROUNDING_TOLERANCE) / 10 ** decimals);
}

function roundDownToDigits(qty: number, digits: number): number {
  return qty > 0 ? roundDown(qty, Math.min(8, digits - 1 - Math.floor(Math.log10(qty)))) : 0;
}

/**
 * Returns the largest quantity whose margin and fee the account can pay. Closing an opposite position needs no margin.
 */
function getMaxQuantity({ account, key, side, priceOf }: IntendedTrade, price: number): number {
  const position = account.position(key);
  const quantityInDirection = position && side ? position.qty * getBuyOrSellSign(side) : 0;
  const leverage = quantityInDirection > 0 ? position?.lev || 1 : account.lev();
  const closedQuantity = Math.max(0, -quantityInDirection);
  const fee = (account.d.fee ?? 0) / 100;
  return Math.max(closedQuantity, (account.free(priceOf) / price + closedQuantity / leverage) / (1 / leverage + fee));
}

/**
 * Converts an amount in `unit` to units of the asset. Returns 0 if this isn't possible. For 100 percent of the deposit,
 * the result is reduced to what the account can pay, including the fee.
 */
export function convertAmountToQuantity(
  marginOrQuantity: number | null,
  unit: QuantityOrMarginUnit,
  trade: IntendedTrade,
): number {
  const { account, price } = trade;
  if (!isPositiveNumber(marginOrQuantity)) return 0;
  if (unit === 'qty') return marginOrQuantity;
  const margin = unit === 'usd' ? marginOrQuantity : (marginOrQuantity / 100) * account.getDeposit();
  if (!isPositiveNumber(price) || margin <= 0) return 0;
  const exact = (margin * account.lev()) / price;
  const limit = getMaxQuantity(trade, price);
  // An amount that exceeds the limit only because of rounding is reduced to the limit. So is 100% of the deposit, which
  // would otherwise fail because of the fee.
  const isAffordable =
    limit > 0 && (exact <= limit * ROUNDING_TOLERANCE || (unit === 'pct' && marginOrQuantity === 100));
  const isFullClose = limit === Math.abs(account.position(trade.key)?.qty ?? 0);
  const qty = roundTo8Decimals(roundToSignificantDigits(exact, 8));
  return isAffordable ? Math.min(qty, isFullClose ? limit : roundDownToDigits(limit, 8)) : qty;
}

/**
 * Converts a quantity to `unit`, rounded for an input field. Returns 0 if the conversion needs a price that is unknown,
 * or a deposit that is zero.
 */
export function convertQuantityToUnit(
  qty: number,
  unit: QuantityOrMarginUnit,
  { account, price }: IntendedTrade,
): number {
  if (unit === 'qty') return roundToSignificantDigits(qty, 6);
  const margin = isPositiveNumber(price) ? (qty * price) / account.lev() : 0;
  if (unit === 'usd') return round(margin, 2);
  const percent = account.getDeposit() > 0 ? (margin / account.getDeposit()) * 100 : 0;
  // Rounded to two decimals, a small percentage would stand for another amount, or be 0.
  return percent < 1 ? roundToSignificantDigits(percent, 4) : round(percent, 2);
}

/**
 * Converts a percentage of the free funds to an order amount in `unit`. The order's margin and fee together use this
 * part of the funds. With 100 percent, the amount also includes the units that close an existing position in the
 * opposite direction. Returns 0 if the price is unknown.
 */
export function convertFreeFundsPercentToAmount(percent: number, unit: 'qty' | 'usd', trade: IntendedTrade): number {
  const { account, price } = trade;
  if (!isPositiveNumber(price)) return 0;
  if (percent < 100)
    return convertQuantityToUnit((getMaxQuantity({ ...trade, side: undefined }, price) * percent) / 100, unit, trade);
  const qty = getMaxQuantity(trade, price);
  return unit === 'qty' ? roundDownToDigits(qty, 6) : roundDown((qty * price) / account.lev(), 2);
}

/**
 * Returns the amount that the form of a new order suggests: a tenth of the free funds as margin, or 10 if the unit is
 * percent of the deposit. Returns 0 if there are no free funds or a needed price is unknown.
 */
export function getDefaultAmount(unit: QuantityOrMarginUnit, { account, price, priceOf }: IntendedTrade): number {
  const margin = account.free(priceOf) / 10;
  if (unit === 'pct') return margin > 0 ? 10 : 0;
  if (unit === 'usd') return roundToSignificantDigits(margin, 3);
  return isPositiveNumber(price) ? roundToSignificantDigits((margin * account.lev()) / price, 3) : 0;
}

/**
 * Returns a positive number unchanged, null for an empty input field, and NaN for anything else. An account refuses
 * NaN, but treats null as "not given".
 */
export function replaceNonPositiveByNaN(value: number | null): number | null {
  return value === null || isPositiveNumber(value) ? value : NaN;
}
