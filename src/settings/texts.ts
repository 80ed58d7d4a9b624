/** Small texts that several settings pages use. */
import { getBankOrMarketRateSource } from '../app/rates/rate-source';
import { engine } from '../diary/engine';
import { T } from '../foundation/i18n';
import { icon } from '../foundation/icons';
import { html, type Markup } from '../foundation/text/markup';
import { cb } from '../market/rates/cb';
import { getCurrencySign } from '../foundation/text/money';
import { formatNumber } from '../foundation/text/numbers';

/** Joins the parts with " · " and skips empty ones. */
export function joinWithMiddleDots(...parts: readonly (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}

export function formatExchangeRate(currency: string, ratePerDollar: number | null | undefined): string {
  return ratePerDollar != null && ratePerDollar > 0
    ? `${formatNumber(ratePerDollar, ratePerDollar < 10 ? 4 : 2)}\u00a0${getCurrencySign(currency)}`
    : '—';
}

/** The name of a currency's central bank, or "Yahoo Finance" if no central bank provides the currency's past rates. */
export const getOfficialSourceName = (currency: string): string => cb.srcName(getBankOrMarketRateSource(currency));

/** The name of the source that the current rate comes from. If the central bank had no rate, this may be the market. */
export function getExchangeRateSourceName(currency: string, source: string): string {
  if (source === 'bestchange') return 'BestChange';
  return source === 'manual'
    ? T('Свой курс')
    : cb.srcName(engine.fxLive(currency).cb?.src || getBankOrMarketRateSource(currency));
}

export function renderHint(text: string): Markup {
  return html`<p class="hint">${text}</p>`;
}

export function renderSettingsWarning(text: string): Markup {
  return html`<p class="warnbox">${icon('info')}${text}</p>`;
}
