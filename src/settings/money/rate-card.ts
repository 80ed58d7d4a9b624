/** The card with a currency's exchange rate, its source and the source's state. */
import { app } from '../../app/app';
import { renderHelpButton } from '../../app/kit/help-sheet';
import { renderSettingContentRow, renderSettingCard, renderSettingRow } from '../../app/kit/setting-rows';
import type { RateSourceKind } from '../../app/rates/fx-errors';
import { getBankOrMarketRateSource } from '../../app/rates/rate-source';
import { engine } from '../../diary/engine';
import type { BankRate, BankOffer } from '../../diary/types';
import { formatNumberForInput } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { cb } from '../../market/rates/cb';
import { currency } from '../../market/currency';
import {
  joinWithMiddleDots,
  renderHint,
  getOfficialSourceName,
  formatExchangeRate,
  renderSettingsWarning,
} from '../texts';
import { getExchangerQuote } from './refresh-rates';
import { hasExchangerBanksIfKnown } from './banks';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { getCurrencySign } from '../../foundation/text/money';
import { formatRelativeTime, formatDate } from '../../foundation/time/date-text';
import { formatNumber } from '../../foundation/text/numbers';

function createElementId(name: string, currencyCode: string): string {
  return currencyCode === 'RUB' ? name : `${name}-${currencyCode}`;
}

function describeMissingRate(currencyCode: string, kind: RateSourceKind): string {
  const e = app.fxError(currencyCode, kind);
  return e ? T('Не загружен: {e}', { e }) : T('не загружен');
}

function renderRefreshButton(currencyCode: string, kind: RateSourceKind): Markup {
  return html`<button type="button" class="btn sm" data-fxload="${currencyCode}|${kind}">${T('Обновить')}</button>`;
}

function describeOfficialRate(currencyCode: string): string {
  const rate = engine.fxLive(currencyCode).cb;
  if (!rate?.value) return describeMissingRate(currencyCode, 'cb');
  const source = getBankOrMarketRateSource(currencyCode);
  const s = rate.src && rate.src !== source && cb.srcName(rate.src);
  return joinWithMiddleDots(
    T('{v} на {d}', { v: `${formatNumber(rate.value, 4)} ${getCurrencySign(currencyCode)}`, d: formatDate(rate.date) }),
    s && (source === cb.of(currencyCode) ? T('банк не ответил — курс {s}', { s }) : s),
  );
}

function renderOfficialRow(currencyCode: string): Markup {
  const note = html`<span id="${createElementId('cbr-info', currencyCode)}">${describeOfficialRate(currencyCode)}</span>`;
  return renderSettingRow(
    { title: getOfficialSourceName(currencyCode), note },
    renderRefreshButton(currencyCode, 'cb'),
  );
}

function renderOfferRow(currencyCode: string, title: string, offer: BankOffer | null | undefined): Markup {
  const reviews = offer?.reviews != null && T('{n} отзывов', { n: formatNumber(offer.reviews, 0) });
  const note = offer?.exch && joinWithMiddleDots(offer.exch, reviews);
  return renderSettingRow({ title, note }, html`<b class="num">${formatExchangeRate(currencyCode, offer?.rate)}</b>`);
}

function renderExchangerState(currencyCode: string, best: BankRate | null): MarkupPart {
  const at = best?.ts || best?.at;
  if (at && (best?.buy || best?.sell)) {
    const n = best.minReviews || engine.get()?.settings.fxBestMin || 5000;
    return T('Самый выгодный курс среди обменников от {n} отзывов · {t}', { n, t: formatRelativeTime(at) });
  }
  if (!best?.pending) return describeMissingRate(currencyCode, 'best');
  const reason = best.error && T('BestChange не ответил серверу: {e}', { e: best.error });
  return html`<i class="spinner"></i>${joinWithMiddleDots(T('Курс запрашивается…'), reason)}`;
}

/**
 * Explains which rate the portfolio uses while there is no current quote from exchangers. Returns false if the
 * portfolio uses their quote.
 */
function describeFallbackRate(currencyCode: string): string | false {
  if (engine.fxSrc(currencyCode) === 'cbr')
    return T('Пока свежего курса обменников нет, портфель считается по курсу: {s}.', {
      s: getOfficialSourceName(currencyCode),
    });
  return (
    engine.rate(currencyCode) !== engine.fxLive(currencyCode).best?.sell?.rate &&
    T('Пока свежего курса обменников нет, последний меняется вместе с рынком.')
  );
}

function renderOffers(currencyCode: string, bankName: string): Markup {
  const best = getExchangerQuote(currencyCode);
  const fallbackText = describeFallbackRate(currencyCode);
  const page = (side: string, text: string): Markup =>
    html`<button type="button" class="btn sm" data-bcgo="${currencyCode}|${side}">${icon('globe')}${text}</button>`;
  const caution = T(
    'Jovimar не несёт ответственности за сторонние обменники. По всем претензиям к совершённым P2P-операциям обращайтесь к администрации BestChange.',
  );
  return html`<div class="fx-best" id="${createElementId('fx-best', currencyCode)}">
    ${renderOfferRow(currencyCode, T('Покупка USDT ({b} → Tether BEP20)', { b: bankName }), best?.buy)}
    ${renderOfferRow(currencyCode, T('Продажа USDT (Tether BEP20 → {b})', { b: bankName }), best?.sell)}
    ${renderSettingContentRow([
      html`<div class="fx-state"><p class="hint stretch">${renderExchangerState(currencyCode, best)}</p>${renderHelpButton('best')}${renderRefreshButton(currencyCode, 'best')}</div>`,
      fallbackText && renderHint(fallbackText),
      html`<div class="fx-pages">${page('buy', T('Купить USDT на BestChange'))}${page('sell', T('Продать USDT на BestChange'))}</div>`,
      renderSettingsWarning(caution),
    ])}</div>`;
}

function renderExchangerRows(currencyCode: string): MarkupPart {
  if (hasExchangerBanksIfKnown(currencyCode) === false) {
    const s = getOfficialSourceName(currencyCode);
    // If exchangers recently worked with a bank of this currency, the rate is still estimated from their last one.
    const text =
      engine.fxSrc(currencyCode) === 'cbr'
        ? T('Для этой валюты на BestChange нет банков — портфель считается по курсу: {s}.', { s })
        : T('Пока свежего курса обменников нет, последний меняется вместе с рынком.');
    return renderSettingContentRow(renderSettingsWarning(text));
  }
  const { bank, bankName } = engine.fiatCfg(currencyCode);
  const name = bank ? T(bankName ?? '') : T('не выбран');
  const pick = html`<button type="button" class="btn sm" data-fxbank="${currencyCode}">${icon('bank')}${T('Выбрать')}</button>`;
  return [renderSettingRow({ title: T('Банк'), note: name }, pick), bank !== null && renderOffers(currencyCode, name)];
}

function renderManualRateRow(currencyCode: string): Markup {
  const own = formatNumberForInput(engine.fiatCfg(currencyCode).manual, 4);
  return renderSettingContentRow(html`<label class="field"><span class="field-l">${T('Ваш курс доллара, {s}', { s: getCurrencySign(currencyCode) })}</span>
    <span class="in"><input id="${createElementId('fx-manual', currencyCode)}" data-fxman="${currencyCode}" data-money="${currencyCode}" inputmode="decimal" enterkeyhint="done" autocomplete="off" value="${own}"></span>
    ${currencyCode === 'RUB' && html`<span class="hint">${T('Как столбец «Доллар · Продажа» в вашем Excel')}</span>`}</label>`);
}

const RATE_ROWS = { cbr: renderOfficialRow, bestchange: renderExchangerRows, manual: renderManualRateRow };

/**
 * Renders the card of a currency's exchange rate. Only the first card of the page has the help button that explains
 * exchange rates, and only this card can be found with the settings' search.
 */
export function renderExchangeRateCard(currencyCode: string, isFirstCard: boolean): Markup {
  const { src } = engine.fiatCfg(currencyCode);
  const sources = [
    [`${currencyCode}|cbr`, getOfficialSourceName(currencyCode)],
    [`${currencyCode}|bestchange`, 'BestChange'],
    [`${currencyCode}|manual`, T('Свой')],
  ] as const;
  const now = html`<b class="num fig" id="${createElementId('fx-now', currencyCode)}">${formatExchangeRate(currencyCode, engine.rate(currencyCode))}</b>`;
  return renderSettingCard(
    {
      title: `USD / ${currencyCode} · ${currency.name(currencyCode)}`,
      ...(isFirstCard && { key: 'fx', beside: renderHelpButton('fx') }),
    },
    html`<div data-fxcard="${currencyCode}"><div class="setting fx-source">${renderSegmentedControl(sources, `${currencyCode}|${src}`, 'fxmode')}${now}</div>${(RATE_ROWS[src] ?? renderOfficialRow)(currencyCode)}</div>`,
  );
}
