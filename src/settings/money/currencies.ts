/** The currencies in which amounts can be shown. */
import { app } from '../../app/app';
import { helpBtn } from '../../app/kit/help-sheet';
import { settingContentRow, settingCard, settingRow } from '../../app/kit/setting-rows';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { i18n, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { currency } from '../../market/currency';
import type { CurrencyInfo } from '../../market/rates/catalog';
import { listCountryNames } from '../../market/rates/countries';
import { saveSettings } from '../frame/page';
import { joinWithDots, rateText, sourceName } from '../texts';
import { refreshRates } from './refresh-rates';
import { renderPicker, type PickerItem } from './picker';
import { haptic } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { curSym, formatUsd } from '../../foundation/text/money';

function curSub(code: string): string {
  const bitcoin = app.live?.btcPx;
  if (code === 'USD') return T('Базовая валюта: цены бирж — в USDT, 1 USDT = 1 $');
  if (code === 'USDT') return T('Как доллары: цены бирж — в USDT');
  if (code === 'USDC') return T('По цене USDC на биржах');
  if (code === 'BTC') return bitcoin ? `1 ₿ = ${formatUsd(bitcoin)}` : T('По цене биткоина');
  return joinWithDots(sourceName(code, engine.fxSrc(code)), rateText(code, engine.rate(code)));
}

function row(code: string): Markup {
  const shown = code === app.displayCur();
  const state = shown
    ? html`<span class="cur-main">${T('Основная')}</span>`
    : html`<button type="button" class="btn sm" data-dcur="${code}">${T('Показать')}</button>`;
  const remove =
    engine.curList().length > 1 &&
    html`<button type="button" class="icon-btn sm" data-curdel="${code}" aria-label="${T('Убрать')}" title="${T('Убрать')}">${icon('close')}</button>`;
  return settingRow(
    {
      lead: currency.badge(code),
      title: html`${currency.name(code)} <span class="cur-code">${code}</span>`,
      note: shown ? T('Портфель показан в этой валюте') : curSub(code),
    },
    [state, remove],
  );
}

export function renderCurrenciesCard(): Markup {
  const note = T('Нажатие на сумму на «Обзоре», в «Активах» и «Аналитике» переключает эти валюты по очереди.');
  return settingCard({ title: T('Валюты отображения'), key: 'dcur', beside: helpBtn('cur') }, [
    engine.curList().map(row),
    settingContentRow(
      html`<button type="button" class="btn sm" data-curadd>${icon('plus')}${T('Добавить валюту')}</button><p class="hint">${note}</p>`,
    ),
  ]);
}

/** Saves the list of currencies and recalculates the diary, because every currency has its own daily figures. */
function chooseList(chosen: Partial<Settings>, done?: string): void {
  saveSettings(chosen, done);
  engine.rebuild();
  app.refreshLive();
}

function add(code: string): void {
  const curList = [...new Set([...engine.curList(), code])];
  if (engine.isFiat(code) && code !== 'RUB') engine.setFiatCfg(code, { src: engine.fiatCfg(code).src });
  chooseList({ curList }, T('Добавлено: {c}', { c: currency.name(code) }));
  void refreshRates();
  void app.backfillFx(true);
}

function itemOf({ code, country }: CurrencyInfo): PickerItem {
  return {
    lead: currency.badge(code),
    title: country ? T(country) : currency.name(code),
    note: joinWithDots(country && currency.name(code), ...new Set([code, curSym(code)])),
    words: listCountryNames(code),
    pick: () => add(code),
  };
}

function left(all: readonly CurrencyInfo[]): PickerItem[] {
  return all.filter(({ code }) => !engine.curList().includes(code)).map(itemOf);
}

export function addCur(): void {
  const { compare } = new Intl.Collator(i18n.LOCALE[i18n.lang]);
  renderPicker(openSheet({ title: T('Добавить валюту') }), {
    search: { id: 'cur-q', placeholder: T('Страна или валюта') },
    sections: [
      [T('Доллар и криптовалюта'), left(currency.BASE)],
      [T('Валюты стран'), left(currency.FIATS).toSorted((a, b) => compare(a.title, b.title))],
    ],
  });
}

/** Removes a currency from the list. Its exchange rate settings stay in case it is added again. */
export function delCur(code: string): void {
  const curList = engine.curList().filter((one) => one !== code);
  const [first] = curList;
  if (!first) return;
  haptic();
  chooseList({ curList, displayCur: app.displayCur() === code ? first : app.displayCur() });
}
