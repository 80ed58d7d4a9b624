/** The dialog that exports a period to Excel. */
import { findFirstDiaryDay, explainOperationsBeforeFirstValuedDay } from '../../app/kit/valuation-start';
import { state } from '../../app/state';
import { i18n, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { store } from '../../foundation/store';
import { html, type Markup } from '../../foundation/text/markup';
import { addDays, getToday } from '../../foundation/time/days';
import { sleep } from '../../foundation/time/waiting';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { exporter } from '../exporter';
import { XLSX_TYPE } from '../write/package-parts';
import {
  readValidPeriod,
  type DayRange,
  renderPeriodFields,
  type PeriodPreset,
  getPresetRange,
  readPeriodFields,
  bindPeriodFields,
} from './period-fields';
import { toggleSwitch, renderSwitchRow } from '../../foundation/ui/choices';
import { $$, $, setText } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';
import { setLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { getErrorMessage } from '../../foundation/helpers';

/** How long the export waits, so that the browser can draw the loading screen before the export blocks the page. */
const LOADING_SCREEN_DELAY_MS = 40;
const SAVED_TOAST_MS = 3200;

function renderBody(): Markup {
  const presets: [PeriodPreset, string][] = [
    ['m0', T('Этот месяц')],
    ['m1', T('Прошлый месяц')],
    ['y', T('С начала года')],
    ['all', T('Всё время')],
  ];
  const about = T(
    'Файл в формате ваших книг: «Активы», «Динамика всех активов», «Распределение активов», «Общая динамика», «Состав портфеля», графики и журнал операций.',
  );
  const options = [
    renderSwitchRow(true, 'charts', T('Листы с графиками'), T('Линейные графики стоимости и категорий')),
    renderSwitchRow(true, 'today', T('Включить сегодняшний день'), T('Текущие значения по живым ценам')),
  ];
  const notes = [
    explainOperationsBeforeFirstValuedDay(),
    i18n.base() !== 'ru' && T('Листы и заголовки книги — на русском: по ним её читает импорт.'),
  ].filter(Boolean);
  return html`<div class="form period-form"><p class="export-about">${about}</p>
    ${renderPeriodFields(presets, 'm0', getPresetRange('m0'), findFirstDiaryDay())}${notes.map((note) => html`<p class="hint">${note}</p>`)}<div>${options}</div>
    <p class="export-file">${icon('excel')}<span>${T('Файл')}</span><output></output></p></div>`;
}

async function buildWorkbook(sheet: Sheet, [from, to]: DayRange) {
  const isOn = (name: string): boolean => $(`[data-${name}].on`, sheet.body) !== null;
  const yesterday = addDays(getToday(), -1);
  const until = isOn('today') || to < yesterday ? to : yesterday;
  setLoadingOverlay(true, T('Формирование Excel…'));
  try {
    await sleep(LOADING_SCREEN_DELAY_MS);
    return await exporter.build(from, until, {
      charts: isOn('charts'),
      live: isOn('today') ? state.live : null,
      async: true,
    });
  } finally {
    setLoadingOverlay(false);
  }
}

async function exportPeriod(sheet: Sheet, button: HTMLButtonElement): Promise<void> {
  const days = readValidPeriod(sheet.body);
  if (!days) return;
  button.disabled = true;
  try {
    const { ok, name } = await store.saveFile(exporter.fileName(...days), XLSX_TYPE, await buildWorkbook(sheet, days));
    if (!ok) return;
    sheet.close();
    toast(T('Сохранено: {f}', { f: name }), 'ok', SAVED_TOAST_MS);
  } catch (error) {
    console.error('export', error);
    toast(T('Ошибка экспорта: {e}', { e: getErrorMessage(error) }), 'err');
  } finally {
    button.disabled = false;
  }
}

export function openExportSheet(): void {
  const sheet = openSheet({
    title: T('Экспорт в Excel'),
    body: renderBody(),
    buttons: [{ text: T('Экспортировать'), cls: 'primary', icon: 'download', onClick: exportPeriod }],
  });
  const showName = (): void => setText($('output', sheet.body), exporter.fileName(...readPeriodFields(sheet.body)));
  showName();
  bindPeriodFields(sheet.body, showName);
  for (const toggle of $$('.toggle', sheet.body)) toggle.addEventListener('click', () => toggleSwitch(toggle));
}
