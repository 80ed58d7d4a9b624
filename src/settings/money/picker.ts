/** A sheet with a long, searchable list in sections. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { html, type Markup, type MarkupPart, setInnerHtml } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { vibrate, $, setHtml } from '../../foundation/ui/elements';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

export interface PickerItem {
  lead?: Markup;
  title: string;
  note?: string;
  /** More words by which the search finds the item. */
  keywords?: readonly string[];
  chosen?: boolean;
  pick(): void;
}

export interface PickerContent {
  search: { id: string; placeholder: string };
  sections: readonly (readonly [title: string, items: readonly PickerItem[]])[];
  footnote?: string;
}

function renderItem({ lead, title, note, chosen }: PickerItem, place: number): Markup {
  return html`<button type="button" class="setting" data-pick="${place}" ${chosen && html`aria-current="true"`}>${lead}
    <span class="setting-t"><b>${title}</b>${note && html`<small>${note}</small>`}</span>${chosen && icon('check')}</button>`;
}

/** Fills the sheet with the list. Choosing an item closes the sheet. */
export function renderSearchablePicker(sheet: Sheet, { search, sections, footnote }: PickerContent): void {
  const all = sections.flatMap(([, items]) => items);
  const list = (searchText: string): Markup => {
    const shown = sections.flatMap(([heading, items]): MarkupPart[] => {
      const left = items.filter(({ title, note = '', keywords: words = [] }) =>
        normalizeForSearch([title, note, ...words].join(' ')).includes(searchText),
      );
      return left.length > 0
        ? [html`<h3>${heading}</h3>`, left.map((item) => renderItem(item, all.indexOf(item)))]
        : [];
    });
    return shown.length > 0 ? html`${shown}` : html`<p class="sub">${T('Ничего не найдено')}</p>`;
  };
  const { id, placeholder } = search;
  sheet.el.classList.add('set-picker');
  setInnerHtml(
    sheet.body,
    html`<label class="in">${icon('search')}<input type="search" id="${id}" autocomplete="off" placeholder="${placeholder}" aria-label="${placeholder}"></label>
      <div class="set-picks">${list('')}</div>${footnote && html`<p class="hint">${footnote}</p>`}`,
  );
  sheet.body.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement)
      setHtml($('.set-picks', sheet.body), list(normalizeForSearch(target.value.trim())));
  });
  sheet.body.addEventListener('click', (event) => {
    const pressed = findClosestTarget(event, '[data-pick]');
    if (!pressed || sheet.closed) return;
    vibrate();
    sheet.close();
    all[Number(pressed.dataset['pick'])]?.pick();
  });
}
