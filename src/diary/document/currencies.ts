import { MINUTE } from '../../foundation/time/durations';
import type { Settings } from '../settings';
import type { BankRate, FiatConfig, EpochMilliseconds, OfficialRate } from '../types';

const OTHERS = ['USD', 'BTC', 'USDT', 'USDC'];
const THREE_CAPITALS = /^[A-Z]{3}$/;
/** The ruble's bank until the user picks another one. */
const RUBLE_BANK = { bank: 42, bankName: 'Сбербанк' };

/** Where the exchange rate of a currency comes from: the central bank, exchangers listed on BestChange, or the user. */
export type RateSource = 'cbr' | 'bestchange' | 'manual';

/** The rate source of a currency, the bank whose exchangers are used, and the user's manual rate. */
export interface CurrencyConfig {
  src: RateSource;
  bank: number | null;
  bankName: string | null;
  manual: number | null;
}

export function isCode(code: unknown): code is string {
  return typeof code === 'string' && (OTHERS.includes(code) || THREE_CAPITALS.test(code));
}

/** Whether a code is that of a national currency other than the dollar. */
export function isFiat(code: unknown): code is string {
  return isCode(code) && !OTHERS.includes(code);
}

/** The currencies that a tap on a total steps through. */
export function curList(settings: Settings): string[] {
  const list = settings.curList;
  return Array.isArray(list) && list.length > 0 ? list : ['USD'];
}

/** Whether the portfolio is shown in bitcoin, or can be switched to it. */
export function isShownInBitcoin(settings: Settings): boolean {
  return settings.displayCur === 'BTC' || curList(settings).includes('BTC');
}

export function listShownFiatCodes(settings: Settings): string[] {
  return [...new Set(['RUB', ...curList(settings).filter(isFiat)])];
}

/**
 * The currencies in which daily results are computed separately: the ruble, bitcoin and the others that the user has
 * chosen.
 */
export function curCodes(settings: Settings): string[] {
  return [...new Set(['RUB', 'BTC', ...curList(settings).filter((code) => !isDollarCode(code))])];
}

/** Whether a code means dollars. USDT counts as exactly one dollar. */
export function isDollarCode(code: string | null | undefined): boolean {
  return !code || code === 'USD' || code === 'USDT';
}

/** Whether daily results are computed in a currency. Other currencies show the results in dollars. */
export function ownCur(settings: Settings, code: string | null | undefined): code is string {
  return !isDollarCode(code) && curCodes(settings).includes(code ?? '');
}

function number(value: unknown): number | null {
  const read = value == null || value === '' ? NaN : Number(value);
  return Number.isFinite(read) ? read : null;
}

/** The manual ruble rate that every new diary contains. It doesn't count as chosen by the user. */
const NOBODYS_RATE = 90;

function ownRuble({ fxMode, fxManual }: Settings): number | null {
  const own = number(fxManual);
  return own === NOBODYS_RATE && fxMode !== 'manual' ? null : own;
}

/**
 * The rate source and the manual rate of a currency. Those of the ruble are stored in older settings than those of
 * other currencies.
 */
export function fiatCfg(settings: Settings, code: string): CurrencyConfig {
  const own = settings.fiats?.[code] ?? {};
  if (code === 'RUB') {
    return {
      src: settings.fxMode || 'cbr',
      bank: own.bank || RUBLE_BANK.bank,
      bankName: own.bankName || RUBLE_BANK.bankName,
      manual: ownRuble(settings),
    };
  }
  return { src: own.src || 'cbr', bank: own.bank || null, bankName: own.bankName || null, manual: number(own.manual) };
}

function bankId(rate: BankRate | null | undefined): number | null {
  const bank = rate?.bank;
  return (typeof bank === 'object' ? bank?.id : bank) ?? null;
}

/**
 * Changes the rate settings of a currency. When another bank is chosen, the stored rate of the previous bank is
 * deleted.
 */
export function setFiatCfg(settings: Settings, code: string, patch: FiatConfig): void {
  settings.fiats ??= {};
  const own = Object.assign((settings.fiats[code] ??= {}), patch);
  if (code === 'RUB') {
    if (patch.src) settings.fxMode = patch.src;
    const manual = number(patch.manual);
    if (manual && manual > 0) settings.fxManual = manual;
    if (patch.bank && settings.fxBest && patch.bank !== bankId(settings.fxBest)) settings.fxBest = null;
    delete own.src;
    delete own.manual;
    return;
  }
  const live = settings.fxLive?.[code];
  if (patch.bank && live?.best && patch.bank !== bankId(live.best)) delete live.best;
}

/** The stored current rates of a currency: the official one (`cb`) and that of the exchangers (`best`). */
export function fxLive(settings: Settings, code: string): { cb: OfficialRate | null; best: BankRate | null } {
  if (code === 'RUB') return { cb: settings.fxCbr ?? null, best: settings.fxBest ?? null };
  const live = settings.fxLive?.[code];
  return { cb: live?.cb ?? null, best: live?.best ?? null };
}

export const getRateTimestamp = (rate: BankRate | OfficialRate | null): number =>
  (rate as BankRate | null)?.at ?? rate?.ts ?? 0;

/**
 * The greatest age at which an exchanger quote still counts as current. New quotes are requested more often than this.
 */
export const QUOTE_MAX_AGE = 30 * MINUTE;

/** The latest exchange rate of a currency, with its source and its time. */
export interface LatestRate {
  by: RateSource;
  rate?: number | null | undefined;
  buy?: number | null | undefined;
  at: EpochMilliseconds;
}

/**
 * The latest rate from the source that the user has chosen.
 * While the exchangers are unreachable, their rate is estimated from the official rate and the last difference between
 * the two. The official rate itself is used only if no exchanger quote was ever received.
 */
export function getLatestRate(settings: Settings, code: string): LatestRate {
  const { src, manual } = fiatCfg(settings, code);
  if (src === 'manual') return { by: src, rate: manual, at: Date.now() };
  const { cb, best } = fxLive(settings, code);
  const official: LatestRate = { by: 'cbr', rate: cb?.value, at: getRateTimestamp(cb) };
  if (src === 'cbr') return official;
  // The official rate is requested in case the exchangers are unreachable, and it may arrive just after their quote.
  if (best?.sell?.rate && getRateTimestamp(best) + QUOTE_MAX_AGE >= official.at)
    return { by: src, rate: best.sell.rate, buy: best.buy?.rate, at: getRateTimestamp(best) };
  return cb?.beside ? { by: src, rate: cb.beside, at: official.at } : official;
}

/** The source of the current rate. */
export const fxSrc = (settings: Settings, code: string): RateSource => getLatestRate(settings, code).by;

/** Stores a current rate of a currency: the official one ("cb") or that of the exchangers ("best"). */
export function setFxLive(
  settings: Settings,
  code: string,
  kind: 'cb' | 'best',
  rate: OfficialRate | BankRate | null,
): void {
  if (code === 'RUB') Object.assign(settings, kind === 'cb' ? { fxCbr: rate } : { fxBest: rate });
  else Object.assign(((settings.fxLive ??= {})[code] ??= {}), { [kind]: rate });
}

/** The ruble and all other currencies for which a current rate was ever received. */
export const listCurrenciesWithRates = ({ fxLive: live = {} }: Settings): string[] => ['RUB', ...Object.keys(live)];

/**
 * When a copy replaces a diary, newer current rates are taken over from the replaced diary. Exchanger rates are taken
 * over only if the copy uses the same bank.
 */
export function copyLatestRates(from: Settings, to: Settings): void {
  for (const code of listCurrenciesWithRates(from)) {
    const [here, there] = [fxLive(from, code), fxLive(to, code)];
    if (here.cb && getRateTimestamp(here.cb) > getRateTimestamp(there.cb)) setFxLive(to, code, 'cb', here.cb);
    const isChosen = fiatCfg(from, code).bank === fiatCfg(to, code).bank;
    if (here.best && isChosen && getRateTimestamp(here.best) > getRateTimestamp(there.best))
      setFxLive(to, code, 'best', here.best);
  }
}
