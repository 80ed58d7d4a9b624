/** Deposits in a national currency: the amount paid, the exchange rate and the units received. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { getAssetCurrency, getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import type { Asset, Day } from '../../diary/types';
import { getToday } from '../../foundation/time/days';
import { T } from '../../foundation/i18n';
import { currency } from '../../market/currency';
import { isPositiveAmount, type OperationDraft } from './operation-draft';
import { getSuggestedAssetPrice } from './market-price';
import { fetchPastClosingPriceNow, fetchExchangeRateOnDay } from './past-price';
import { round } from '../../foundation/helpers';
import { getCurrencySign } from '../../foundation/text/money';

type Deposit = Pick<OperationDraft, 'type' | 'cur' | 'qty' | 'rub' | 'rubRate' | 'rubFee'>;

/** Returns the national currency in which a deposit was paid; null for a deposit of coins and for other operations. */
export function getFiatDepositCurrency({ type, cur }: Pick<OperationDraft, 'type' | 'cur'>): string | null {
  return type === 'deposit' && cur && engine.isFiat(cur) ? cur : null;
}

/**
 * Whether the deposited asset is itself the currency that was paid, for example euros in cash. The exchange rate is
 * then 1 by default.
 */
export function isSameCurrencyDeposit(deposit: Pick<OperationDraft, 'type' | 'cur'>, asset: Asset | null): boolean {
  const depositCurrency = getFiatDepositCurrency(deposit);
  return depositCurrency !== null && getNonDollarFiatCurrency(asset) === depositCurrency;
}

export function getDefaultFiatDepositCurrency(): string {
  const displayCurrency = app.displayCur();
  return engine.isFiat(displayCurrency) ? displayCurrency : (engine.curList().find(engine.isFiat) ?? 'RUB');
}

export function getFiatDepositCurrencyLabel(currencyCode: string): string {
  return currencyCode === 'RUB' ? T('Рублями ₽') : `${currency.name(currencyCode)} ${getCurrencySign(currencyCode)}`;
}

function subtractFee({ rub, rubFee }: Deposit): number {
  return Math.max(0, (rub ?? 0) - (isPositiveAmount(rubFee) ? rubFee : 0));
}

/**
 * Returns the units received for a payment in a national currency: the amount less the fee, divided by the exchange
 * rate. Null if the amount or the rate is missing.
 */
export function calculateUnitsReceivedForFiat(deposit: Deposit): number | null {
  const { rub, rubRate } = deposit;
  return isPositiveAmount(rub) && isPositiveAmount(rubRate) ? subtractFee(deposit) / rubRate : null;
}

/**
 * Returns the exchange rate that follows from the amount paid, less the fee, and the units received. Returns null if
 * the user has typed a rate, or if the amount or the units are missing.
 */
export function calculateMissingDepositExchangeRate(deposit: Deposit): number | null {
  const { rub, rubRate, qty } = deposit;
  return !isPositiveAmount(rubRate) && isPositiveAmount(rub) && isPositiveAmount(qty)
    ? subtractFee(deposit) / qty
    : null;
}

/**
 * Rounds to six decimals. A rate below 1 gets six significant digits instead, because that of a very cheap coin would
 * otherwise lose most of its digits.
 */
export function roundExchangeRate(rate: number): number {
  return rate < 1 ? Number(rate.toPrecision(6)) : round(rate, 6);
}

export function getCurrencyUnitsPerDollar(currencyCode: string): number | null {
  return engine.rate(currencyCode);
}

/**
 * Returns the units of a currency for one dollar. With `isPurchase`, this is the rate at which exchangers sell dollars,
 * if it is known.
 */
async function fetchExchangeRate(currencyCode: string, day: Day, isPurchase: boolean): Promise<number | null> {
  if (day >= getToday()) return (isPurchase && engine.rateBuy(currencyCode)) || engine.rate(currencyCode);
  const exchangeRate = await fetchExchangeRateOnDay(currencyCode, day);
  return exchangeRate && ((isPurchase && exchangeRate.buy) || exchangeRate.rate);
}

/** Returns what one unit of an asset cost in a currency on a day; null when this is unknown. */
export async function fetchAssetPriceInCurrency(
  assetId: string | undefined,
  currencyCode: string,
  day: Day,
): Promise<number | null> {
  const asset = engine.asset(assetId);
  if (getNonDollarFiatCurrency(asset) === currencyCode) return 1;
  // Nobody has to buy dollars for an asset that is quoted in the currency itself, such as a share in Moscow.
  const isPurchase = !asset || getAssetCurrency(asset) !== currencyCode;
  const [perDollar] = await Promise.all([
    fetchExchangeRate(currencyCode, day, isPurchase),
    fetchPastClosingPriceNow(assetId, day),
  ]);
  const dollarPrice = engine.isStable(asset) ? 1 : getSuggestedAssetPrice(day, assetId ?? '');
  return perDollar && dollarPrice ? perDollar * dollarPrice : null;
}
