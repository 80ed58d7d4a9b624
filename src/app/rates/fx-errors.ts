/** Stores why an exchange rate couldn't be fetched. The currency settings show the reason. */
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { T } from '../../foundation/i18n';
import type { ResponseError } from '../../foundation/net';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';

/** "cb" is an official rate or the market's, "best" is a rate of exchangers. */
export type RateSourceKind = 'cb' | 'best';

const MAX_AGE = HOUR;

type RateErrors = Record<string, { msg: string; ts: number } | undefined>;

function getRateErrors(settings: Settings): RateErrors {
  return (settings.fxErr ??= {}) as RateErrors;
}

/**
 * Returns the text of an error. If a data source doesn't respond, the message comes from the app's server and isn't in
 * the user's language, so another text is returned.
 */
export function describeExchangeRateError(error: unknown): string {
  if ((error as ResponseError | null)?.code === 'source') return T('нет ответа');
  return (error instanceof Error && error.message) || 'error';
}

export function recordExchangeRateError(currency: string, kind: RateSourceKind, error: unknown): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  const msg = describeExchangeRateError(error);
  getRateErrors(settings)[`${currency}:${kind}`] = { msg, ts: Date.now() };
  if (currency !== 'RUB' || kind !== 'best') return;
  if (settings.fxBest) Object.assign(settings.fxBest, { err: msg });
  else settings.fxBestErr = msg;
}

/**
 * Returns why a currency's exchange rate couldn't be fetched. Returns null if there was no failure, or if the last one
 * was before `since` or more than an hour ago.
 */
export function getExchangeRateError(code: string, kind: RateSourceKind, since = 0): string | null {
  const settings = engine.get()?.settings;
  const refusal = settings && getRateErrors(settings)[`${code}:${kind}`];
  return refusal && refusal.ts >= since && !isOlderThan(refusal.ts, MAX_AGE) ? refusal.msg : null;
}
