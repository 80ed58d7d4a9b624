/** The card with a currency's exchange rate, its source and the source's state. */
import { app } from '../../app/app';
import { helpBtn } from '../../app/kit/help-sheet';
import { settingContentRow, settingCard, settingRow } from '../../app/kit/setting-rows';
import type { RateKind } from '../../app/rates/fx-errors';
import { sourceOf } from '../../app/rates/rate-source';
import { engine } from '../../diary/engine';
import type { BankRate, BankOffer } from '../../diary/types';
import { fmtIn } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { cb } from '../../market/rates/cb';
import { currency } from '../../market/currency';
import { joinWithDots, hint, getOfficialSourceName, rateText, renderSettingsWarning } from '../texts';
import { getBankRate } from './refresh-rates';
import { bestAvail } from './banks';
import { seg } from '../../foundation/ui/choices';
import { curSym } from '../../foundation/text/money';
import { relTime, fmtDate } from '../../foundation/time/date-text';
import { num } from '../../foundation/text/numbers';

function idOf(name: string, code: string): string {
  return code === 'RUB' ? name : `${name}-${code}`;
}

function notLoaded(code: string, kind: RateKind): string {
  const e = app.fxError(code, kind);
  return e ? T('Не загружен: {e}', { e }) : T('не загружен');
}

function askButton(code: string, kind: RateKind): Markup {
  return html`<button type="button" class="btn sm" data-fxload="${code}|${kind}">${T('Обновить')}</button>`;
}

function officialText(code: string): string {
  const rate = engine.fxLive(code).cb;
  if (!rate?.value) return notLoaded(code, 'cb');
  const source = sourceOf(code);
  const s = rate.src && rate.src !== source && cb.srcName(rate.src);
  return joinWithDots(
    T('{v} на {d}', { v: `${num(rate.value, 4)} ${curSym(code)}`, d: fmtDate(rate.date) }),
    s && (source === cb.of(code) ? T('банк не ответил — курс {s}', { s }) : s),
  );
}

function officialRow(code: string): Markup {
  const note = html`<span id="${idOf('cbr-info', code)}">${officialText(code)}</span>`;
  return settingRow({ title: getOfficialSourceName(code), note }, askButton(code, 'cb'));
}

function sideRow(code: string, title: string, side: BankOffer | null | undefined): Markup {
  const reviews = side?.reviews != null && T('{n} отзывов', { n: num(side.reviews, 0) });
  const note = side?.exch && joinWithDots(side.exch, reviews);
  return settingRow({ title, note }, html`<b class="num">${rateText(code, side?.rate)}</b>`);
}

function stateLine(code: string, best: BankRate | null): MarkupPart {
  const at = best?.ts || best?.at;
  if (at && (best?.buy || best?.sell)) {
    const n = best.minReviews || engine.get()?.settings.fxBestMin || 5000;
    return T('Самый выгодный курс среди обменников от {n} отзывов · {t}', { n, t: relTime(at) });
  }
  if (!best?.pending) return notLoaded(code, 'best');
  const reason = best.error && T('BestChange не ответил серверу: {e}', { e: best.error });
  return html`<i class="spinner"></i>${joinWithDots(T('Курс запрашивается…'), reason)}`;
}

/** Explains which rate the portfolio uses while there is no current quote from exchangers. */
function standIn(code: string): string | false {
  if (engine.fxSrc(code) === 'cbr')
    return T('Пока свежего курса обменников нет, портфель считается по курсу: {s}.', {
      s: getOfficialSourceName(code),
    });
  return (
    engine.rate(code) !== engine.fxLive(code).best?.sell?.rate &&
    T('Пока свежего курса обменников нет, последний меняется вместе с рынком.')
  );
}

function offers(code: string, b: string): Markup {
  const best = getBankRate(code);
  const instead = standIn(code);
  const page = (side: string, text: string): Markup =>
    html`<button type="button" class="btn sm" data-bcgo="${code}|${side}">${icon('globe')}${text}</button>`;
  const caution = T(
    'Jovimar не несёт ответственности за сторонние обменники. По всем претензиям к совершённым P2P-операциям обращайтесь к администрации BestChange.',
  );
  return html`<div class="fx-best" id="${idOf('fx-best', code)}">
    ${sideRow(code, T('Покупка USDT ({b} → Tether BEP20)', { b }), best?.buy)}
    ${sideRow(code, T('Продажа USDT (Tether BEP20 → {b})', { b }), best?.sell)}
    ${settingContentRow([
      html`<div class="fx-state"><p class="hint stretch">${stateLine(code, best)}</p>${helpBtn('best')}${askButton(code, 'best')}</div>`,
      instead && hint(instead),
      html`<div class="fx-pages">${page('buy', T('Купить USDT на BestChange'))}${page('sell', T('Продать USDT на BestChange'))}</div>`,
      renderSettingsWarning(caution),
    ])}</div>`;
}

function exchangerRows(code: string): MarkupPart {
  if (bestAvail(code) === false) {
    const s = getOfficialSourceName(code);
    return settingContentRow(
      renderSettingsWarning(T('Для этой валюты на BestChange нет банков — портфель считается по курсу: {s}.', { s })),
    );
  }
  const { bank, bankName } = engine.fiatCfg(code);
  const name = bank ? T(bankName ?? '') : T('не выбран');
  const pick = html`<button type="button" class="btn sm" data-fxbank="${code}">${icon('bank')}${T('Выбрать')}</button>`;
  return [settingRow({ title: T('Банк'), note: name }, pick), bank !== null && offers(code, name)];
}

function ownRow(code: string): Markup {
  const own = fmtIn(engine.fiatCfg(code).manual, 4);
  return settingContentRow(html`<label class="field"><span class="field-l">${T('Ваш курс доллара, {s}', { s: curSym(code) })}</span>
    <span class="in"><input id="${idOf('fx-manual', code)}" data-fxman="${code}" data-money="${code}" inputmode="decimal" enterkeyhint="done" autocomplete="off" value="${own}"></span>
    ${code === 'RUB' && html`<span class="hint">${T('Как столбец «Доллар · Продажа» в вашем Excel')}</span>`}</label>`);
}

const ROWS = { cbr: officialRow, bestchange: exchangerRows, manual: ownRow };

/** Renders the card of a currency's exchange rate. The settings' search leads to the first card of the page. */
export function renderRateCard(code: string, first: boolean): Markup {
  const { src } = engine.fiatCfg(code);
  const sources = [
    [`${code}|cbr`, getOfficialSourceName(code)],
    [`${code}|bestchange`, 'BestChange'],
    [`${code}|manual`, T('Свой')],
  ] as const;
  const now = html`<b class="num fig" id="${idOf('fx-now', code)}">${rateText(code, engine.rate(code))}</b>`;
  return settingCard(
    { title: `USD / ${code} · ${currency.name(code)}`, ...(first && { key: 'fx', beside: helpBtn('fx') }) },
    html`<div data-fxcard="${code}"><div class="setting fx-source">${seg(sources, `${code}|${src}`, 'fxmode')}${now}</div>${(ROWS[src] ?? officialRow)(code)}</div>`,
  );
}
