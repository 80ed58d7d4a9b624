/*
 * Shows a searchable menu of languages and passes the chosen code to the caller. Each opening
 * builds the options anew and renders them in the same order, because the search matches a row to
 * its option by index. Searching only hides rows, and the keys then work on the rows that are
 * still visible. `openMenu` handles Escape, Tab and clicks outside, and passes the other keys on
 * to the handler here.
 */
import { createElementFromMarkup, hasFinePointer, vibrate } from '../elements';
import { i18n, T } from '../../i18n';
import { icon } from '../../pictures/icon';
import { getDisplayName } from '../../text/display-names';
import { loadChineseFont } from '../../text/fonts';
import { normalizeForSearch, capitalizeFirstLetter } from '../../text/letter-case';
import { html, type Markup } from '../../text/markup';
import { closeMenuAndRestoreFocus, findItemNextToFocused, openMenu, positionBelowAnchor } from './menus';

export interface LanguageOption {
  code: string;
  /** The language's name in the language itself, such as "Deutsch". */
  name: string;
  /** The language's name in the app's language; null if it equals `name` or the browser doesn't know it. */
  here: string | null;
  /**
   * The language's code, and its names in the language itself, in the app's language and in English, as one text. The
   * search looks for the user's input in this text.
   */
  key: string;
}

function listLanguageOptions(): LanguageOption[] {
  const locale = i18n.LOCALE[i18n.lang] ?? i18n.lang;
  return i18n.LANGS.map(([code, name]) => {
    const other = getDisplayName(locale, 'language', code);
    const here = capitalizeFirstLetter(other, i18n.lang);
    return {
      code,
      name,
      here: here && here.toLowerCase() !== name.toLowerCase() ? here : null,
      key: normalizeForSearch([code, name, other, getDisplayName('en', 'language', code)].join(' ')),
    };
  });
}

function renderOption(language: LanguageOption, active: string): Markup {
  const on = language.code === active;
  return html`<button type="button" class="vm-item ${on && 'on'}" role="option" aria-selected="${String(on)}" data-v="${language.code}">
    <span class="lang-code">${language.code.toUpperCase()}</span>
    <span class="stretch"><b lang="${language.code}">${language.name}</b>${language.here && html`<small>${language.here}</small>`}</span>
    ${on && icon('check')}</button>`;
}

/** Opens the list of languages with a search field. `onPick` is called only if another language is chosen. */
export function openLanguageMenu(
  anchor: HTMLElement,
  active: string,
  onPick: (code: string) => void,
): HTMLElement | null {
  void loadChineseFont();
  const names = listLanguageOptions();
  const search =
    createElementFromMarkup<HTMLInputElement>(html`<input type="search" autocomplete="off" spellcheck="false"
    placeholder="${T('Поиск языка')}" aria-label="${T('Поиск языка')}">`);
  // Both functions read `menu`, a constant declared further down, so they may run only after
  // `openMenu` has returned; an earlier call would throw. They query the rows afresh, so the
  // result reflects the latest search.
  const shown = (): HTMLElement[] => rows().filter((row) => !row.hidden);
  const rows = (): HTMLElement[] => [...(menu?.element.querySelectorAll<HTMLElement>('.vm-item') ?? [])];

  const choose = (row: HTMLElement | undefined): void => {
    // Enter without a match and a click beside the rows both arrive here as undefined; the menu
    // then stays open.
    if (!row || !menu) return;
    vibrate();
    // The menu is closed before `onPick` runs, so the callback finds it already removed and
    // unregistered.
    closeMenuAndRestoreFocus(anchor, menu.element, menu.close);
    const code = row.dataset['v'] ?? active;
    if (code !== active) onPick(code);
  };
  const onKey = (event: KeyboardEvent): void => {
    const searching = event.target === search;
    // Enter in the search field takes the first visible row. Enter on a focused row isn't handled
    // here: the browser turns it into a click on the button, which the click listener receives.
    // From the search field, ArrowDown reaches the first visible row, because no row has the focus
    // yet; ArrowUp on that row leads back to the field.
    if (event.key === 'Enter' && searching) choose(shown()[0]);
    else if (event.key === 'ArrowDown') findItemNextToFocused(shown(), 1)?.focus();
    else if (event.key === 'ArrowUp') (searching ? search : (findItemNextToFocused(shown(), -1) ?? search)).focus();
    else return;
    // Reached only for the keys handled above. Letters must pass through, or nothing could be
    // typed into the search field.
    event.preventDefault();
    event.stopPropagation();
  };

  const menu = openMenu(anchor, {
    cls: 'lang-menu',
    content: html`<div class="lang-search">${icon('search')}</div>
      <div class="lang-list">${names.map((language) => renderOption(language, active))}</div>
      <p class="lang-none" hidden>${T('Ничего не найдено')}</p>`,
    onKey,
  });
  if (!menu) return null;
  const { element } = menu;
  element.querySelector('.lang-search')?.append(search);
  const list = element.querySelector<HTMLElement>('.lang-list');
  const none = element.querySelector<HTMLElement>('.lang-none');
  element.style.width = `${Math.max(280, anchor.offsetWidth)}px`;
  // The height follows the window within 180 to 380 pixels: a window of 400 pixels gives 260, one
  // of 300 gives 180. Width and height must be set before the menu is positioned, because
  // `positionBelowAnchor` measures it.
  if (list) list.style.maxHeight = `${Math.max(180, Math.min(380, window.innerHeight - 140))}px`;
  positionBelowAnchor(element, anchor);
  const current = element.querySelector<HTMLElement>('.vm-item.on');
  // Leaves 60 pixels above the current language, so that the rows before it can be seen too.
  if (list && current) list.scrollTop = Math.max(0, current.offsetTop - list.offsetTop - 60);

  search.addEventListener('input', () => {
    const query = normalizeForSearch(search.value.trim());
    // An empty query is contained in every key, so clearing the field shows all rows again.
    for (const [i, row] of rows().entries()) row.hidden = !(names[i]?.key.includes(query) ?? true);
    if (none) none.hidden = shown().length > 0;
  });
  element.addEventListener('click', (event) => {
    choose((event.target as Element).closest<HTMLElement>('.vm-item') ?? undefined);
  });
  // The focus is set only after the current event has been handled. Without a fine pointer the
  // field isn't focused, which on touch devices would usually bring up the on-screen keyboard.
  if (hasFinePointer()) setTimeout(() => search.focus({ preventScroll: true }));
  return element;
}
