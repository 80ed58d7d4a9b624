/** The banks whose exchange rates are available from exchangers, and the dialog to choose one. */
import { app } from '../../app/app';
import { describeExchangeRateError } from '../../app/rates/fx-errors';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { currency } from '../../market/currency';
import type { ExchangerBank } from '../../market/rates/exchangers';
import { redrawSettingsPage } from '../frame/page';
import { refreshRateWithToast } from './refresh-rates';
import { renderSearchablePicker, type PickerContent } from './picker';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const BANK_KINDS = [
  [3, 'Банки'],
  [2, 'Карты'],
  [1, 'Электронные деньги'],
  [4, 'Переводы'],
] as const;

/** The currencies for which exchangers work with banks; null until the server has sent the list. */
let exchangerCurrencies: string[] | null = null;
let isFetching = false;

export async function loadExchangerCurrenciesOnce(): Promise<void> {
  if (exchangerCurrencies || isFetching) return;
  isFetching = true;
  const list = await currency.bestCurrencies();
  isFetching = false;
  if (list.length === 0) return;
  exchangerCurrencies = list.map(({ cur }) => cur);
  redrawSettingsPage();
}

/**
 * Whether exchangers have rates of single banks for this currency, so that the user can choose a bank. Null until the
 * server has sent the list of currencies.
 */
export function hasExchangerBanksIfKnown(currencyCode: string): boolean | null {
  return exchangerCurrencies?.includes(currencyCode) ?? null;
}

function selectBank(currencyCode: string, { id, name }: ExchangerBank): void {
  engine.setFiatCfg(currencyCode, { src: 'bestchange', bank: id, bankName: name });
  void app.saveChange();
  emit('fx:changed');
  void refreshRateWithToast(currencyCode, 'best');
}

function createBankPicker(currencyCode: string, banks: readonly ExchangerBank[]): PickerContent {
  const chosen = engine.fiatCfg(currencyCode).bank;
  const item = (bank: ExchangerBank) => ({
    title: bank.name,
    chosen: bank.id === chosen,
    pick: () => selectBank(currencyCode, bank),
  });
  return {
    search: { id: 'bank-q', placeholder: T('Поиск банка') },
    sections: BANK_KINDS.map(([kind, title]) => [T(title), banks.filter(({ type }) => type === kind).map(item)]),
    footnote: T('Список банков и платёжных систем — с сайта BestChange. Курс приходит через сервер приложения.'),
  };
}

function renderText(text: string): Markup {
  return html`<p class="sub">${text}</p>`;
}

/**
 * Opens the list of banks for a currency. When the user chooses a bank, the currency's exchange rate comes from
 * exchangers that work with this bank.
 */
export async function openExchangeRateBankPicker(currencyCode: string): Promise<void> {
  const sheet = openSheet({ title: T('Банк для {c}', { c: currencyCode }), body: renderText(T('Загрузка…')) });
  try {
    const { banks } = await currency.banks(currencyCode);
    if (sheet.closed) return;
    if (banks.length > 0) renderSearchablePicker(sheet, createBankPicker(currencyCode, banks));
    else setInnerHtml(sheet.body, renderText(T('Для этой валюты на BestChange нет банков')));
  } catch (error) {
    setInnerHtml(sheet.body, renderText(T('Не загружен: {e}', { e: describeExchangeRateError(error) })));
  }
}
