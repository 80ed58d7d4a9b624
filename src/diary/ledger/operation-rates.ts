/**
 * An operation that moves bitcoin or a national currency held as an asset, for example euros, has its own exchange
 * rate, which follows from its price. Its dollar amounts are converted to this currency at the operation's rate and not
 * at the day's. So 100 euros remain exactly 100 euros.
 */
import { forEachNetUnitChange, getNetUnitChange } from './allocation';
import { createAmounts } from '../document/computed-diary';
import type { DiaryIndex } from '../document/diary-index';
import { getOperationPrice, isConversionIntoMoney } from './operations';
import { toNonNegativeNumber } from './trade-totals';
import type { Amounts, LedgerEntry } from '../types';

/**
 * Returns the currency if the asset is bitcoin or a national currency other than the dollar, otherwise null. Only these
 * can have an exchange rate of their own in an operation.
 */
export const getCountableCurrency = (index: DiaryIndex, id: string): string | null =>
  index.isBitcoin(id) ? id : index.getNonDollarFiatCurrency(id);

/**
 * Returns the dollar price of an asset in a conversion. Both sides of a conversion have the same value, which follows
 * from the price of `pricedAsset`.
 */
export function getPriceInConversion(
  index: DiaryIndex,
  { op, moves }: LedgerEntry,
  id: string,
  pricedAsset: string,
): number {
  return Math.abs(
    (getNetUnitChange(moves, pricedAsset) * getOperationPrice(index, op, pricedAsset)) / getNetUnitChange(moves, id),
  );
}

/**
 * Returns the dollar price of an asset in an operation, calculated from the operation's own amounts and prices. If the
 * operation contains no price, the closing price of its day or an estimate is used.
 */
export function getPriceInOperation(index: DiaryIndex, entry: LedgerEntry, id: string): number {
  const { op } = entry;
  const { type, asset = '', toAsset = '', fund, fundPrice } = op;
  if (type !== 'transfer') return (id === fund && toNonNegativeNumber(fundPrice)) || getOperationPrice(index, op, id);
  return (
    (isConversionIntoMoney(index, asset, toAsset) && getPriceInConversion(index, entry, id, toAsset)) ||
    getPriceInConversion(index, entry, id, asset)
  );
}

/**
 * How many units of each currency one dollar buys at the operation's own price. Contains only currencies that the
 * operation moved. Null if there are none or their price is unknown.
 */
export function getImpliedExchangeRates(index: DiaryIndex, entry: LedgerEntry): Readonly<Amounts> | null {
  const rates: { found?: Amounts } = {};
  forEachNetUnitChange(entry.moves, (id) => {
    const currency = getCountableCurrency(index, id);
    const price = currency ? getPriceInOperation(index, entry, id) : 0;
    if (currency && price > 0 && price < Infinity) (rates.found ??= createAmounts())[currency] ??= 1 / price;
  });
  return rates.found ?? null;
}

/**
 * The exchange rates at which the cost of received units is converted; `dollars` is this cost in dollars. Shares that
 * were deposited for 62,000 rubles have cost exactly 62,000 rubles. Stablecoins have the rate of the day, because an
 * exchanger asks more than that, and every deposit of them would begin with a loss.
 */
export function getExchangeRatesOfCost(
  index: DiaryIndex,
  entry: LedgerEntry,
  dollars: number,
): Readonly<Amounts> | null {
  const rates = getImpliedExchangeRates(index, entry);
  const { type, asset = '', cur, rub } = entry.op;
  const paid = type === 'deposit' && cur && !index.isStable(asset) ? toNonNegativeNumber(rub) : 0;
  return paid && cur && dollars > 0 ? createAmounts({ ...rates, [cur]: paid / dollars }) : rates;
}

/** Money brought in or taken out by an operation that has exchange rates of its own, in dollars. */
export interface FlowWithOperationRates {
  usd: number;
  rates: Readonly<Amounts>;
}

export function getInflowIfOperationHasRates(index: DiaryIndex, entry: LedgerEntry): FlowWithOperationRates | null {
  const rates = entry.flow ? getImpliedExchangeRates(index, entry) : null;
  return rates && { usd: entry.flow, rates };
}

/**
 * Converts flows, which is money brought into the portfolio or taken out, to `currency` in two ways: at each
 * operation's own exchange rate, and at `rate`. Returns the first total minus the second.
 */
export function calculateInflowDifferenceAtOwnRates(
  flows: readonly FlowWithOperationRates[],
  currency: string,
  rate: number,
): number {
  let units = 0;
  for (const { usd, rates } of flows) units += usd * ((rates[currency] ?? rate) - rate);
  return units;
}
