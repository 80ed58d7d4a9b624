/** A deposit made in the money of a country: what was paid, at which rate, and what came of it. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { getHeldFiatCode } from '../../diary/document/asset-currency';
import type { Asset, Day } from '../../diary/types';
import { dayNow } from '../../foundation/time/days';
import { T } from '../../foundation/i18n';
import { currency } from '../../market/currency';
import { isPositiveAmount, type OperationDraft } from './draft';
import { getSuggestedPrice } from './market-price';
import { ensurePastClose, fetchExchangeRateOnDay } from './past-price';
import { round } from '../../foundation/helpers';
import { curSym } from '../../foundation/text/money';

type Deposit = Pick<OperationDraft, 'type' | 'cur' | 'qty' | 'rub' | 'rubRate' | 'rubFee'>;

/** The national currency of a deposit; null for one in coins. */
export function fiatOf({ type, cur }: Pick<OperationDraft, 'type' | 'cur'>): string | null {
  return type === 'deposit' && cur && engine.isFiat(cur) ? cur : null;
}

/** What comes is the very money that it was paid in: a unit of it costs one. */
export function isSameCurrencyDeposit(deposit: Pick<OperationDraft, 'type' | 'cur'>, asset: Asset | null): boolean {
  const money = fiatOf(deposit);
  return money !== null && getHeldFiatCode(asset) === money;
}

/** The currency that a deposit in money is offered in. */
export function depCur(): string {
  const shown = app.displayCur();
  return engine.isFiat(shown) ? shown : (engine.curList().find(engine.isFiat) ?? 'RUB');
}

export function depCurLabel(code: string): string {
  return code === 'RUB' ? T('Рублями ₽') : `${currency.name(code)} ${curSym(code)}`;
}

function withoutFee({ rub, rubFee }: Deposit): number {
  return Math.max(0, (rub ?? 0) - (isPositiveAmount(rubFee) ? rubFee : 0));
}

/** The units that the sum and the rate give; null when one is missing. */
export function calculateDepositUnits(deposit: Deposit): number | null {
  const { rub, rubRate } = deposit;
  return isPositiveAmount(rub) && isPositiveAmount(rubRate) ? withoutFee(deposit) / rubRate : null;
}

/** The rate that the sum and the received units give; null while a rate is written. */
export function calculateDepositRate(deposit: Deposit): number | null {
  const { rub, rubRate, qty } = deposit;
  return !isPositiveAmount(rubRate) && isPositiveAmount(rub) && isPositiveAmount(qty)
    ? withoutFee(deposit) / qty
    : null;
}

/** Six decimals, unless a cheap coin's rate needs more. */
export function roundRate(rate: number): number {
  return round(rate, 6) || rate;
}

/** Units of the currency for one dollar now. */
export function fxOf(code: string): number | null {
  return engine.rate(code);
}

async function perDollarOn(code: string, day: Day): Promise<number | null> {
  if (day >= dayNow()) return engine.rateBuy(code) || engine.rate(code);
  const known = await fetchExchangeRateOnDay(code, day);
  return known && (known.buy || known.rate);
}

/** What a coin cost in a currency on a day; null when nobody knows. */
export async function fetchMarketRate(id: string | undefined, code: string, day: Day): Promise<number | null> {
  if (getHeldFiatCode(engine.asset(id)) === code) return 1;
  const [perDollar] = await Promise.all([perDollarOn(code, day), ensurePastClose(id, day)]);
  const dollars = engine.isStable(engine.asset(id)) ? 1 : getSuggestedPrice(day, id ?? '');
  return perDollar && dollars ? perDollar * dollars : null;
}
