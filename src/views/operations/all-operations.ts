/** The page that lists all operations, with a search, a filter, groups and pages of twenty rows. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { type JournalFilter, filterRecords } from './filter';
import { arrange } from './groups';
import { renderEmptyJournal, journal } from './journal';
import { openRecord } from './open-record';
import { getJournalGrouping, GROUPINGS, getJournal } from './records';
import { emptyState } from '../../foundation/ui/empty-state';
import { setHtml, $, haptic, setText } from '../../foundation/ui/elements';
import { seg } from '../../foundation/ui/choices';
import { clamp } from '../../foundation/helpers';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

const ON_PAGE = 20;

let shown: HTMLElement | null = null;
/** The filter and the page stay the same when the user leaves the screen and returns. */
const filter: JournalFilter = { type: 'all', query: '' };
let page = 0;

/** Resets a filter by notes if the diary has no notes. */
export function resetEmptyFilter(): void {
  if (filter.type === 'note' && !engine.get()?.ops.some(({ type }) => type === 'note')) filter.type = 'all';
}

function groupings(): Markup {
  return seg(
    GROUPINGS.map(([grouping, label]) => [grouping, T(label)] as const),
    getJournalGrouping(),
    'group',
  );
}

function layout(): Markup {
  const search = T('Поиск: тикер, заметка…');
  return html`<div class="win"><section class="card" id="ops-all">
    <div class="card-head"><h2 class="title">${T('Все операции')}</h2><span class="badge num" id="ops-count"></span></div>
    <div class="ops-tools" ${getJournal().length === 0 && html`hidden`}><label class="in search">${icon('search')}<input type="search" id="ops-query" autocomplete="off" placeholder="${search}" aria-label="${search}" value="${filter.query}"></label>
      <div class="in"><select id="ops-type" aria-label="${T('Тип')}">${vc.typeOptions(getJournal(), filter.type)}</select>${icon('chevD')}</div>
      <div id="ops-group" aria-label="${T('Группировка')}">${groupings()}</div></div>
    <div id="ops-list"></div><div id="ops-pages"></div>
  </section></div>`;
}

/** Renders a different text for an empty journal than for a search without results. */
function emptyList(): Markup {
  return getJournal().length > 0 ? emptyState('search', { title: T('Ничего не найдено') }) : renderEmptyJournal();
}

function draw(): void {
  if (!shown) return;
  const grouping = getJournalGrouping();
  const records = arrange(filterRecords(getJournal(), filter), grouping);
  const pages = Math.ceil(records.length / ON_PAGE);
  page = clamp(page, 0, Math.max(0, pages - 1));
  const visibleRecords = records.slice(page * ON_PAGE, (page + 1) * ON_PAGE);
  setText($('#ops-count', shown), T('{n} шт.', { n: records.length }));
  setHtml($('#ops-list', shown), visibleRecords.length > 0 ? journal(records, visibleRecords, grouping) : emptyList());
  setHtml($('#ops-pages', shown), vc.pagerHtml(page, pages, records.length, ON_PAGE));
}

/** Draws the first page, after the filter or the grouping has changed. */
function drawAnew(): void {
  page = 0;
  draw();
}

function press(event: Event): void {
  const target = closestTarget(event, '[data-group], [data-page], .row');
  const settings = engine.get()?.settings;
  if (!target || !shown || !settings) return;
  if (target.dataset['group'] !== undefined) {
    settings.opsGroup = target.dataset['group'];
    app.save();
    haptic();
    setHtml($('#ops-group', shown), groupings());
    drawAnew();
  } else if (target.dataset['page'] !== undefined) {
    page = Number(target.dataset['page']);
    draw();
    $('#ops-all', shown)?.scrollIntoView({ behavior: prefersReducedMotion() ? 'instant' : 'smooth' });
  } else openRecord(target);
}

views['opsall'] = {
  render(host) {
    shown = host;
    resetEmptyFilter();
    setHtml(host, layout());
    host.addEventListener('click', press);
    host.addEventListener('input', ({ target }) => {
      if (target instanceof HTMLInputElement) filter.query = target.value;
      else if (target instanceof HTMLSelectElement) filter.type = target.value || 'all';
      drawAnew();
    });
    draw();
  },
  update() {},
  destroy() {
    shown = null;
  },
};
