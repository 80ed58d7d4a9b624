/** The catalogue in which the user searches indicators, marks favourites and enables them. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/pictures/icon';
import { normalizeForSearch } from '../../../foundation/text/letter-case';
import { html, type Markup } from '../../../foundation/text/markup';
import { renderDotSeparatedText } from '../../../foundation/ui/dot-separated';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { renderEmptyState } from '../../../foundation/ui/empty-state';
import { STUDIES, STUDY_GROUPS } from '../catalogue';
import { refreshStudies } from '../refresh-studies';
import { getStudyName } from '../study-params';
import {
  listEnabledStudies,
  isStudyAllowed,
  listFavoriteStudies,
  setStudyEnabled,
  toggleStudyFavorite,
} from '../enabled-studies';
import { getStudyDescription } from './study-descriptions';
import { openStudySettings } from './study-settings-sheet';
import './sheets.css';
import { $ } from '../../../foundation/ui/elements';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { renderToggleSwitch } from '../../../foundation/ui/choices';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

const FILTERS = [
  ['all', 'Все'],
  ['favourites', 'Избранное'],
  ['on', 'На графике'],
] as const;

/**
 * The search text must already be normalised, because renderStudyList looks for it in normalised
 * text. The input listener takes care of that.
 */
interface StudyFilter {
  filter: string;
  search: string;
}

/**
 * The click handling finds its way by the data attributes set here: data-study gives the id,
 * data-star and data-settings mark the two buttons. The switch has no mark of its own, as a click
 * anywhere else in the row toggles the indicator.
 */
function renderStudy(id: string): Markup {
  const name = getStudyName(id);
  const starred = listFavoriteStudies().includes(id);
  const onOff = renderToggleSwitch(listEnabledStudies().includes(id), 'switch', name);
  return html`<div class="cki-entry" data-study="${id}">
    <button type="button" class="icon-btn cki-star" data-star aria-pressed="${String(starred)}" aria-label="${T('{a}: {b}', { a: T('Избранное'), b: name })}">${starred ? '★' : '☆'}</button>
    <span><b>${name}</b><small>${renderDotSeparatedText([getStudyDescription(id)])}</small></span>
    <button type="button" class="icon-btn" data-settings aria-label="${T('{a}: {b}', { a: T('Настройки индикатора'), b: name })}">${icon('settings')}</button>
    ${onOff}</div>`;
}

function renderStudyList({ filter, search }: StudyFilter): Markup {
  // Null means that the filter restricts nothing. An empty list is different: it hides every
  // indicator, as when there are no favourites yet.
  const listedStudies = filter === 'favourites' ? listFavoriteStudies() : filter === 'on' ? listEnabledStudies() : null;
  const groups = STUDY_GROUPS.flatMap(([group, title]) => {
    // The group title is part of the searched text, so typing a group's name lists the whole
    // group. An empty search matches everything.
    const matchesSearch = (id: string): boolean =>
      normalizeForSearch(`${getStudyName(id)} ${T(title)} ${getStudyDescription(id)}`).includes(search);
    // The order comes from STUDIES under all filters, so favourites aren't listed in the order in
    // which they were marked.
    const ids = STUDIES.filter((one) => one.group === group)
      .map(({ id }) => id)
      .filter((id) => isStudyAllowed(id) && (listedStudies?.includes(id) ?? true) && matchesSearch(id));
    // The empty array makes flatMap drop the group, so no heading appears without indicators below
    // it.
    return ids.length > 0 ? html`<section><h3>${T(title)}</h3>${ids.map(renderStudy)}</section>` : [];
  });
  if (groups.length > 0) return html`${groups}`;
  const why =
    filter === 'favourites' && !search ? 'Добавьте индикаторы в избранное звёздочкой' : 'Индикаторы не найдены';
  return renderEmptyState('search', { text: T(why) });
}

function renderFilterButtons({ filter }: StudyFilter): Markup {
  const buttons = FILTERS.map(([id, label]) => {
    const on = id === filter;
    return html`<button type="button" class="${on && 'active'}" aria-pressed="${String(on)}" data-filter="${id}">${T(label)}</button>`;
  });
  return html`${buttons}`;
}

/**
 * Opens the catalogue of indicators. `onChange` is called when an indicator is enabled or disabled; by default all
 * charts are updated.
 */
export function openStudyCatalogue(onChange: () => void = refreshStudies): Sheet {
  const studyFilter: StudyFilter = { filter: 'all', search: '' };
  const search = T('Поиск индикаторов');
  const sheet = openSheet({
    title: T('Индикаторы'),
    cls: 'cki-catalogue',
    body: html`<div class="cki-find">
        <div class="in">${icon('search')}<input type="search" autocomplete="off" aria-label="${search}" placeholder="${search}"></div>
        <div class="seg full" role="group" aria-label="${T('Показать индикаторы')}"></div>
      </div><div class="cki-list"></div>`,
    buttons: [{ text: T('Готово'), cls: 'primary', onClick: (open) => open.close() }],
  });
  // Redraws only the filter buttons and the list. The search field lies outside both, so it keeps
  // its text while the user types.
  const show = (): void => {
    reconcileHtml($('.seg', sheet.body), renderFilterButtons(studyFilter));
    reconcileHtml($('.cki-list', sheet.body), renderStudyList(studyFilter));
  };

  const handleClick = (event: Event, id: string): void => {
    if (findClosestTarget(event, '[data-star]')) toggleStudyFavorite(id);
    else if (findClosestTarget(event, '[data-settings]')) {
      // The settings get their own callback in place of the default one, so it has to update the
      // charts itself. It also redraws the list, whose names can change with the parameters.
      openStudySettings(id, () => {
        refreshStudies();
        show();
      });
    } else {
      // The new state is derived from the stored list at the time of the click, not from what the
      // switch shows.
      setStudyEnabled(id, !listEnabledStudies().includes(id));
      onChange();
    }
  };

  sheet.body.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement) studyFilter.search = normalizeForSearch(target.value.trim());
    show();
  });
  sheet.body.addEventListener('click', (event) => {
    // One listener on the body serves the filter buttons and the rows, so it keeps working when
    // their markup is replaced. A click outside the filter buttons leaves the filter as it is.
    studyFilter.filter = findClosestTarget(event, '[data-filter]')?.dataset['filter'] ?? studyFilter.filter;
    const id = findClosestTarget(event, '[data-study]')?.dataset['study'];
    if (id) handleClick(event, id);
    show();
  });
  // The sheet opens with an empty button group and an empty list; this first call fills them.
  show();
  return sheet;
}
