/** Refreshes the exchange rates at the user's request and shows the outcome. */
import { app } from '../../app/app';
import type { RateSourceKind } from '../../app/rates/fx-errors';
import { getBankOrMarketRateSource } from '../../app/rates/rate-source';
import { engine } from '../../diary/engine';
import type { BankRate } from '../../diary/types';
import { T } from '../../foundation/i18n';
import type { ToastKind } from '../../foundation/ui/toasts';
import { cb } from '../../market/rates/cb';
import { redrawSettingsPage } from '../frame/page';
import { joinWithMiddleDots, formatExchangeRate } from '../texts';
import { toast } from '../../foundation/ui/toasts';

type Outcome = [text: string, kind: ToastKind] | null;

/**
 * The latest quote of exchangers for the chosen bank. Null if there is none, or if the latest quote is for a bank that
 * was chosen earlier.
 */
export function getExchangerQuote(currencyCode: string): BankRate | null {
  const { best } = engine.fxLive(currencyCode);
  const named = typeof best?.bank === 'object' ? best.bank?.id : best?.bank;
  const { bank } = engine.fiatCfg(currencyCode);
  return named && bank && named !== bank ? null : best;
}

function describeOfficialOutcome(currencyCode: string, hasFailed: boolean): Outcome {
  const rate = engine.fxLive(currencyCode).cb;
  if (hasFailed || !rate?.value) return null;
  return [
    joinWithMiddleDots(
      T('Курс: {v}', { v: formatExchangeRate(currencyCode, rate.value) }),
      cb.srcName(rate.src || getBankOrMarketRateSource(currencyCode)),
    ),
    'ok',
  ];
}

function describeExchangerOutcome(currencyCode: string, hasFailed: boolean): Outcome {
  const best = getExchangerQuote(currencyCode);
  const rate = best?.sell?.rate || best?.buy?.rate;
  if (!hasFailed && rate) return [T('Курс BestChange: {v}', { v: formatExchangeRate(currencyCode, rate) }), 'ok'];
  if (!best?.pending) return null;
  return best.error
    ? [T('BestChange не ответил серверу: {e}', { e: best.error }), 'err']
    : [T('Курс запрашивается — он появится в течение пары минут'), ''];
}

export async function refreshRatesAndRedraw(): Promise<void> {
  await app.refreshFx(true);
  redrawSettingsPage();
}

export async function refreshRateWithToast(currencyCode: string, kind: RateSourceKind): Promise<void> {
  const startedAt = Date.now();
  const { bank } = engine.fiatCfg(currencyCode);
  await refreshRatesAndRedraw();
  if (bank !== engine.fiatCfg(currencyCode).bank) return;
  const error = app.fxError(currencyCode, kind, startedAt);
  const outcome = (kind === 'cb' ? describeOfficialOutcome : describeExchangerOutcome)(currencyCode, error !== null);
  if (outcome) toast(...outcome);
  else if (error) toast(error, 'err');
}
