/** The settings card with the currencies in which amounts are shown, and the sheet that adds one. */
import { app } from '../../app/app';
import { renderHelpButton } from '../../app/kit/help-sheet';
import { renderSettingContentRow, renderSettingCard, renderSettingRow } from '../../app/kit/setting-rows';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { i18n, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { currency } from '../../market/currency';
import type { CurrencyInfo } from '../../market/rates/catalog';
import { listCurrencyCountryNames } from '../../market/rates/countries';
import { saveSettings } from '../frame/page';
import { joinWithMiddleDots, formatExchangeRate, getExchangeRateSourceName } from '../texts';
import { refreshRatesAndRedraw } from './refresh-rates';
import { renderSearchablePicker, type PickerItem } from './picker';
import { vibrate } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { getCurrencySign, formatUsd } from '../../foundation/text/money';

function describeCurrency(currencyCode: string): string {
  const bitcoin = app.live?.btcPx;
  if (currencyCode === 'USD') return T('Базовая валюта: цены бирж — в USDT, 1 USDT = 1 $');
  if (currencyCode === 'USDT') return T('Как доллары: цены бирж — в USDT');
  if (currencyCode === 'USDC') return T('По цене USDC на биржах');
  if (currencyCode === 'BTC') return bitcoin ? `1 ₿ = ${formatUsd(bitcoin)}` : T('По цене биткоина');
  return joinWithMiddleDots(
    getExchangeRateSourceName(currencyCode, engine.fxSrc(currencyCode)),
    formatExchangeRate(currencyCode, engine.rate(currencyCode)),
  );
}

function renderCurrencyRow(currencyCode: string): Markup {
  const shown = currencyCode === app.displayCur();
  const state = shown
    ? html`<span class="cur-main">${T('Основная')}</span>`
    : html`<button type="button" class="btn sm" data-dcur="${currencyCode}">${T('Показать')}</button>`;
  const remove =
    engine.curList().length > 1 &&
    html`<button type="button" class="icon-btn sm" data-curdel="${currencyCode}" aria-label="${T('Убрать')}" title="${T('Убрать')}">${icon('close')}</button>`;
  return renderSettingRow(
    {
      lead: currency.badge(currencyCode),
      title: html`${currency.name(currencyCode)} <span class="cur-code">${currencyCode}</span>`,
      note: shown ? T('Портфель показан в этой валюте') : describeCurrency(currencyCode),
    },
    [state, remove],
  );
}

export function renderCurrenciesCard(): Markup {
  const note = T('Нажатие на сумму на «Обзоре», в «Активах» и «Аналитике» переключает эти валюты по очереди.');
  return renderSettingCard({ title: T('Валюты отображения'), key: 'dcur', beside: renderHelpButton('cur') }, [
    engine.curList().map(renderCurrencyRow),
    renderSettingContentRow(
      html`<button type="button" class="btn sm" data-curadd>${icon('plus')}${T('Добавить валюту')}</button><p class="hint">${note}</p>`,
    ),
  ]);
}

/** Saves the list of currencies and recalculates the diary, because every currency has its own daily figures. */
function saveCurrencyList(changes: Partial<Settings>, successText?: string): void {
  saveSettings(changes, successText);
  engine.rebuild();
  app.refreshLive();
}

function addCurrency(currencyCode: string): void {
  const curList = [...new Set([...engine.curList(), currencyCode])];
  if (engine.isFiat(currencyCode) && currencyCode !== 'RUB')
    engine.setFiatCfg(currencyCode, { src: engine.fiatCfg(currencyCode).src });
  saveCurrencyList({ curList }, T('Добавлено: {c}', { c: currency.name(currencyCode) }));
  void refreshRatesAndRedraw();
  void app.backfillFx(true);
}

function createPickerItem({ code: currencyCode, country }: CurrencyInfo): PickerItem {
  return {
    lead: currency.badge(currencyCode),
    title: country ? T(country) : currency.name(currencyCode),
    note: joinWithMiddleDots(
      country && currency.name(currencyCode),
      ...new Set([currencyCode, getCurrencySign(currencyCode)]),
    ),
    keywords: listCurrencyCountryNames(currencyCode),
    pick: () => addCurrency(currencyCode),
  };
}

function listCurrenciesToAdd(all: readonly CurrencyInfo[]): PickerItem[] {
  return all.filter(({ code: currencyCode }) => !engine.curList().includes(currencyCode)).map(createPickerItem);
}

export function openAddDisplayCurrencySheet(): void {
  const { compare } = new Intl.Collator(i18n.LOCALE[i18n.lang]);
  renderSearchablePicker(openSheet({ title: T('Добавить валюту') }), {
    search: { id: 'cur-q', placeholder: T('Страна или валюта') },
    sections: [
      [T('Доллар и криптовалюта'), listCurrenciesToAdd(currency.BASE)],
      [T('Валюты стран'), listCurrenciesToAdd(currency.FIATS).toSorted((a, b) => compare(a.title, b.title))],
    ],
  });
}

/**
 * Removes a currency from the list, unless it is the only one. Its exchange rate settings stay in case it is added
 * again.
 */
export function removeDisplayCurrency(currencyCode: string): void {
  const curList = engine.curList().filter((one) => one !== currencyCode);
  const [first] = curList;
  if (!first) return;
  vibrate();
  saveCurrencyList({ curList, displayCur: app.displayCur() === currencyCode ? first : app.displayCur() });
}
