/** The banks whose exchange rates are available from exchangers, and the dialog to choose one. */
import { app } from '../../app/app';
import { describeRateError } from '../../app/rates/fx-errors';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { currency } from '../../market/currency';
import type { ExchangerBank } from '../../market/rates/exchangers';
import { redraw } from '../frame/page';
import { loadFx } from './refresh-rates';
import { renderPicker, type PickerContent } from './picker';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const KINDS = [
  [3, 'Банки'],
  [2, 'Карты'],
  [1, 'Электронные деньги'],
  [4, 'Переводы'],
] as const;

/** The currencies that have such banks; null until the server has sent them. */
let bestCurs: string[] | null = null;
let asking = false;

export async function askBestCurs(): Promise<void> {
  if (bestCurs || asking) return;
  asking = true;
  const list = await currency.bestCurrencies();
  asking = false;
  if (list.length === 0) return;
  bestCurs = list.map(({ cur }) => cur);
  redraw();
}

/** Returns null while the list isn't known. */
export function bestAvail(currencyCode: string): boolean | null {
  return bestCurs?.includes(currencyCode) ?? null;
}

function takeBank(currencyCode: string, { id, name }: ExchangerBank): void {
  engine.setFiatCfg(currencyCode, { src: 'bestchange', bank: id, bankName: name });
  void app.saveChange();
  QZ.emit('fx:changed');
  void loadFx(currencyCode, 'best');
}

function pickerOf(currencyCode: string, banks: readonly ExchangerBank[]): PickerContent {
  const chosen = engine.fiatCfg(currencyCode).bank;
  const item = (bank: ExchangerBank) => ({
    title: bank.name,
    chosen: bank.id === chosen,
    pick: () => takeBank(currencyCode, bank),
  });
  return {
    search: { id: 'bank-q', placeholder: T('Поиск банка') },
    sections: KINDS.map(([kind, title]) => [T(title), banks.filter(({ type }) => type === kind).map(item)]),
    footnote: T('Список банков и платёжных систем — с сайта BestChange. Курс приходит через сервер приложения.'),
  };
}

function line(text: string): Markup {
  return html`<p class="sub">${text}</p>`;
}

/**
 * Opens the list of banks. The source of the exchange rate changes only when the user chooses a bank, because
 * exchangers have no rate without one.
 */
export async function pickBank(currencyCode: string): Promise<void> {
  const sheet = openSheet({ title: T('Банк для {c}', { c: currencyCode }), body: line(T('Загрузка…')) });
  try {
    const { banks } = await currency.banks(currencyCode);
    if (sheet.closed) return;
    if (banks.length > 0) renderPicker(sheet, pickerOf(currencyCode, banks));
    else setInnerHtml(sheet.body, line(T('Для этой валюты на BestChange нет банков')));
  } catch (error) {
    setInnerHtml(sheet.body, line(T('Не загружен: {e}', { e: describeRateError(error) })));
  }
}
