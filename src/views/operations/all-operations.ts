/** The page that lists all operations, with a search, a filter, groups and pages of twenty rows. */
import { app } from '../../app/app';
import type { JournalRecord } from '../../app/kit/operations/journal';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { type JournalFilter, filterJournalRecords } from './filter-records';
import { sortRecordsByGroup } from './group-records';
import { renderEmptyJournal, renderGroupedJournal } from './journal';
import { openClickedJournalRecord } from './open-record';
import { getJournalGrouping, JOURNAL_GROUPINGS, listJournalRecords } from './journal-records';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import { setHtml, $, vibrate, setText } from '../../foundation/ui/elements';
import { renderAfterPointerUp } from '../../foundation/ui/after-pointer-up';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { clamp } from '../../foundation/helpers';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

const ROWS_PER_PAGE = 20;

let screenElement: HTMLElement | null = null;
/**
 * The search text and the type of operations to show. They are kept in memory, so that they still apply when the user
 * returns to the page.
 */
const filter: JournalFilter = { type: 'all', query: '' };
/** The number of the current page of the list, counted from 0. */
let page = 0;
/**
 * The records from which the list was drawn. If `listJournalRecords` returns others, for example after midnight, the
 * list is outdated.
 */
let drawnRecords: readonly JournalRecord[] | null = null;

export function resetNotesFilterIfNoNotes(): void {
  if (filter.type === 'note' && !engine.get()?.ops.some(({ type }) => type === 'note')) filter.type = 'all';
}

function renderGroupingButtons(): Markup {
  return renderSegmentedControl(
    JOURNAL_GROUPINGS.map(([grouping, label]) => [grouping, T(label)] as const),
    getJournalGrouping(),
    'group',
  );
}

function renderLayout(): Markup {
  const search = T('Поиск: тикер, заметка…');
  return html`<div class="win"><section class="card" id="ops-all">
    <div class="card-head"><h2 class="title">${T('Все операции')}</h2><span class="badge num" id="ops-count"></span></div>
    <div class="ops-tools" ${listJournalRecords().length === 0 && html`hidden`}><label class="in search">${icon('search')}<input type="search" id="ops-query" autocomplete="off" placeholder="${search}" aria-label="${search}" value="${filter.query}"></label>
      <div class="in"><select id="ops-type" aria-label="${T('Тип')}">${vc.typeOptions(listJournalRecords(), filter.type)}</select>${icon('chevD')}</div>
      <div id="ops-group" aria-label="${T('Группировка')}">${renderGroupingButtons()}</div></div>
    <div id="ops-list"></div><div id="ops-pages"></div>
  </section></div>`;
}

/**
 * Renders the text for a list without rows. It depends on whether the journal is empty or the search has found nothing.
 */
function renderEmptyList(): Markup {
  return listJournalRecords().length > 0
    ? renderEmptyState('search', { title: T('Ничего не найдено') })
    : renderEmptyJournal();
}

function drawPage(): void {
  if (!screenElement) return;
  const grouping = getJournalGrouping();
  drawnRecords = listJournalRecords();
  const records = sortRecordsByGroup(filterJournalRecords(drawnRecords, filter), grouping);
  const pages = Math.ceil(records.length / ROWS_PER_PAGE);
  page = clamp(page, 0, Math.max(0, pages - 1));
  const visibleRecords = records.slice(page * ROWS_PER_PAGE, (page + 1) * ROWS_PER_PAGE);
  setText($('#ops-count', screenElement), T('{n} шт.', { n: records.length }));
  setHtml(
    $('#ops-list', screenElement),
    visibleRecords.length > 0 ? renderGroupedJournal(records, visibleRecords, grouping) : renderEmptyList(),
  );
  setHtml($('#ops-pages', screenElement), vc.pagerHtml(page, pages, records.length, ROWS_PER_PAGE));
}

/**
 * Draws the first page. Must be called after the filter or the grouping has changed, because the other pages then
 * contain different operations.
 */
function drawFirstPage(): void {
  page = 0;
  drawPage();
}

function handleClick(event: Event): void {
  const target = findClosestTarget(event, '[data-group], [data-page], .row');
  const settings = engine.get()?.settings;
  if (!target || !screenElement || !settings) return;
  if (target.dataset['group'] !== undefined) {
    settings.opsGroup = target.dataset['group'];
    app.save();
    vibrate();
    setHtml($('#ops-group', screenElement), renderGroupingButtons());
    drawFirstPage();
  } else if (target.dataset['page'] !== undefined) {
    page = Number(target.dataset['page']);
    drawPage();
    $('#ops-all', screenElement)?.scrollIntoView({ behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
  } else openClickedJournalRecord(target);
}

views['opsall'] = {
  render(host) {
    screenElement = host;
    resetNotesFilterIfNoNotes();
    setHtml(host, renderLayout());
    host.addEventListener('click', handleClick);
    host.addEventListener('input', ({ target }) => {
      if (target instanceof HTMLInputElement) filter.query = target.value;
      else if (target instanceof HTMLSelectElement) filter.type = target.value || 'all';
      drawFirstPage();
    });
    drawPage();
  },
  update() {
    if (drawnRecords !== listJournalRecords()) renderAfterPointerUp(drawPage);
  },
  destroy() {
    screenElement = null;
  },
};
