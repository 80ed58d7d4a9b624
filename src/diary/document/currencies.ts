import { MINUTE } from '../../foundation/time/durations';
import type { Settings } from '../settings';
import type { BankRate, FiatConfig, EpochMilliseconds, OfficialRate } from '../types';

const OTHERS = ['USD', 'BTC', 'USDT', 'USDC'];
const THREE_CAPITALS = /^[A-Z]{3}$/;
/** The ruble's bank until the user picks another one. */
const RUBLE_BANK = { bank: 42, bankName: 'Сбербанк' };

export type RateSource = 'cbr' | 'bestchange' | 'manual';

export interface CurrencyConfig {
  src: RateSource;
  bank: number | null;
  bankName: string | null;
  manual: number | null;
}

export function isCode(code: unknown): code is string {
  return typeof code === 'string' && (OTHERS.includes(code) || THREE_CAPITALS.test(code));
}

/** A country's money: counted by an official rate, a bank's or the user's own. */
export function isFiat(code: unknown): code is string {
  return isCode(code) && !OTHERS.includes(code);
}

/** The currencies that a tap on a total steps through. */
export function curList(settings: Settings): string[] {
  const list = settings.curList;
  return Array.isArray(list) && list.length > 0 ? list : ['USD'];
}

/** The portfolio is shown in bitcoin, held or not. */
export function isShownInBitcoin(settings: Settings): boolean {
  return settings.displayCur === 'BTC' || curList(settings).includes('BTC');
}

export function listShownFiatCodes(settings: Settings): string[] {
  return [...new Set(['RUB', ...curList(settings).filter(isFiat)])];
}

/** Every currency whose day is counted on its own: the ruble, bitcoin, then those of the user's list. */
export function curCodes(settings: Settings): string[] {
  return [...new Set(['RUB', 'BTC', ...curList(settings).filter((code) => !isDollarCode(code))])];
}

/** USDT counts as exactly one dollar. */
export function isDollarCode(code: string | null | undefined): boolean {
  return !code || code === 'USD' || code === 'USDT';
}

/** Whether a currency has days of its own; the others are shown with the dollar figures. */
export function ownCur(settings: Settings, code: string | null | undefined): code is string {
  return !isDollarCode(code) && curCodes(settings).includes(code ?? '');
}

function number(value: unknown): number | null {
  const read = value == null || value === '' ? NaN : Number(value);
  return Number.isFinite(read) ? read : null;
}

/** Every new diary has this number in place of the user's own rate of the ruble. */
const NOBODYS_RATE = 90;

function ownRuble({ fxMode, fxManual }: Settings): number | null {
  const own = number(fxManual);
  return own === NOBODYS_RATE && fxMode !== 'manual' ? null : own;
}

/** The ruble keeps its source and own rate in keys older than the other currencies. */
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

/** Changes how a currency is counted. Another bank has its own rate, so the stored one goes. */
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

/** The current rates of a currency: the stored records themselves. */
export function fxLive(settings: Settings, code: string): { cb: OfficialRate | null; best: BankRate | null } {
  if (code === 'RUB') return { cb: settings.fxCbr ?? null, best: settings.fxBest ?? null };
  const live = settings.fxLive?.[code];
  return { cb: live?.cb ?? null, best: live?.best ?? null };
}

export const getRateTimestamp = (rate: BankRate | OfficialRate | null): number =>
  (rate as BankRate | null)?.at ?? rate?.ts ?? 0;

/** So old may a word of the exchangers be: they are asked again sooner. */
export const QUOTE_MAX_AGE = 30 * MINUTE;

/** What a dollar cost when that was told last, and who told it. */
export interface LatestRate {
  by: RateSource;
  rate?: number | null | undefined;
  buy?: number | null | undefined;
  at: EpochMilliseconds;
}

/**
 * The chosen source's. While the exchangers are silent the market goes on, and they with it, as far beside it as they stood last:
 * the official rate counts only for whom nobody has heard them yet.
 */
export function getLatestRate(settings: Settings, code: string): LatestRate {
  const { src, manual } = fiatCfg(settings, code);
  if (src === 'manual') return { by: src, rate: manual, at: Date.now() };
  const { cb, best } = fxLive(settings, code);
  const official: LatestRate = { by: 'cbr', rate: cb?.value, at: getRateTimestamp(cb) };
  if (src === 'cbr') return official;
  // Who was asked in case they are silent may have answered a moment after them.
  if (best?.sell?.rate && getRateTimestamp(best) + QUOTE_MAX_AGE >= official.at)
    return { by: src, rate: best.sell.rate, buy: best.buy?.rate, at: getRateTimestamp(best) };
  return cb?.beside ? { by: src, rate: cb.beside, at: official.at } : official;
}

/** Who tells the rate now. */
export const fxSrc = (settings: Settings, code: string): RateSource => getLatestRate(settings, code).by;

export function setFxLive(
  settings: Settings,
  code: string,
  kind: 'cb' | 'best',
  rate: OfficialRate | BankRate | null,
): void {
  if (code === 'RUB') Object.assign(settings, kind === 'cb' ? { fxCbr: rate } : { fxBest: rate });
  else Object.assign(((settings.fxLive ??= {})[code] ??= {}), { [kind]: rate });
}

/** The currencies whose rates were ever heard: those that are shown, and those that assets are quoted in. */
export const listCurrenciesWithRates = ({ fxLive: live = {} }: Settings): string[] => ['RUB', ...Object.keys(live)];

/** A copy takes a diary's place: the rates that were heard last go on, of the banks that the copy has chosen. */
export function copyLatestRates(from: Settings, to: Settings): void {
  for (const code of listCurrenciesWithRates(from)) {
    const [here, there] = [fxLive(from, code), fxLive(to, code)];
    if (here.cb && getRateTimestamp(here.cb) > getRateTimestamp(there.cb)) setFxLive(to, code, 'cb', here.cb);
    const isChosen = fiatCfg(from, code).bank === fiatCfg(to, code).bank;
    if (here.best && isChosen && getRateTimestamp(here.best) > getRateTimestamp(there.best))
      setFxLive(to, code, 'best', here.best);
  }
}
