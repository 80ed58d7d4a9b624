/** The sheet that edits the quote list. Changes take effect when they are saved. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import type { QuoteItem } from '../../market/types';
import { redrawCurrentPage } from '../pages/navigation';
import { saveDiaryNow } from '../save';
import { openInstrumentSearch } from './instrument-search';
import { OFFICIAL_DOLLAR_RATE_QUOTE, DEFAULT_QUOTES, getQuoteList } from './quote-list';
import { getQuoteName } from './quote-rows';
import { refreshOfficialDollarRate } from './refresh-official-dollar-rate';
import { $, vibrate, setHtml } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { deepCopy } from '../../foundation/helpers';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

type Action = 'up' | 'down' | 'remove' | 'bank' | 'reset';

const BUTTONS: readonly (readonly [action: Action, label: string, icon: string])[] = [
  ['up', 'Выше', 'chevU'],
  ['down', 'Ниже', 'chevD'],
  ['remove', 'Удалить', 'trash'],
];

function row(item: QuoteItem, i: number, list: readonly QuoteItem[]): Markup {
  const sub = item.sub || item.sym;
  const ends: Partial<Record<Action, number>> = { up: 0, down: list.length - 1 };
  const buttons = BUTTONS.map(
    ([action, label, name]) =>
      html`<button type="button" class="icon-btn" data-act="${action}" data-i="${i}" ${ends[action] === i && html`disabled`} aria-label="${T(label)}" title="${T(label)}">${icon(name)}</button>`,
  );
  const subtitle = item.src === 'cbr' ? T(sub) : sub;
  return html`<div class="row edit-r"><span><span class="row-t"><span class="ell">${getQuoteName(item)}</span></span><span class="row-s ell">${subtitle}</span></span><span class="edit-b">${buttons}</span></div>`;
}

function rows(list: readonly QuoteItem[]): Markup {
  const addBank =
    !list.some(({ src }) => src === 'cbr') &&
    html`<button type="button" class="link" data-act="bank">${icon('plus')}${T('Официальный курс USD/RUB (ЦБ РФ)')}</button>`;
  return html`${list.length > 0 && html`<div class="rows">${list.map(row)}</div>`}<div class="edit-links">${addBank}
    <button type="button" class="link" data-act="reset">${icon('refresh')}${T('Вернуть список по умолчанию')}</button></div>`;
}

/**
 * Changes the list in place. Returns the index of the item that gets the focus: the moved or added one, or a neighbour
 * of the removed one. Returns −1 if there is none.
 */
function editList(list: QuoteItem[], action: Action, i: number): number {
  const to = action === 'up' ? i - 1 : i + 1;
  const [item, other] = [list[i], list[to]];
  switch (action) {
    case 'up':
    case 'down':
      if (!item || !other) return i;
      list[i] = other;
      list[to] = item;
      return to;
    case 'remove':
      list.splice(i, 1);
      return Math.min(i, list.length - 1);
    case 'bank':
      return list.push({ ...OFFICIAL_DOLLAR_RATE_QUOTE }) - 1;
    case 'reset':
      list.splice(0, list.length, ...deepCopy([...DEFAULT_QUOTES]));
      return -1;
  }
}

/** Saves the list, and fetches its quotes at once. */
function saveList(list: QuoteItem[]): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.quotes = list;
  void saveDiaryNow(T('Котировки сохранены'));
  emit('quotes:edited');
  void refreshOfficialDollarRate();
  redrawCurrentPage();
}

function quotesEditor(): void {
  const list = deepCopy(getQuoteList());
  const sheet = openSheet({
    title: T('Котировки'),
    body: html`<p class="edit-note">${T('Индексы, акции и валюты — с TradingView (сами индексы, не токены и не CFD), криптовалюты — с выбранной биржи, доллар — официальный курс ЦБ РФ. Порядок меняется стрелками.')}</p>
      <div class="edit-list"></div>`,
    buttons: [
      { text: T('Добавить'), icon: 'plus', onClick: () => openInstrumentSearch(add) },
      {
        text: T('Сохранить'),
        icon: 'check',
        cls: 'primary',
        onClick: () => {
          sheet.close();
          saveList(list);
        },
      },
    ],
  });
  const place = $('.edit-list', sheet.body);
  const draw = (): void => void setHtml(place, rows(list));

  function add(item: QuoteItem): void {
    if (!list.some(({ src, sym }) => src === item.src && sym === item.sym)) list.push(item);
    draw();
  }

  place?.addEventListener('click', (event) => {
    const button = findClosestTarget(event, '[data-act]');
    if (!button) return;
    vibrate();
    const action = button.dataset['act'] as Action;
    const at = editList(list, action, Number(button.dataset['i']));
    draw();
    // The focus stays on the moved item, also when it reaches an end of the list.
    const follow = $(`[data-act="${action}"][data-i="${at}"]:enabled`, place) ?? $(`[data-i="${at}"]:enabled`, place);
    follow?.focus();
  });
  draw();
}

export const quoteForms = { quotesEditor, instrumentSearch: openInstrumentSearch };

QZ.forms = Object.assign(QZ.forms ?? {}, quoteForms);
