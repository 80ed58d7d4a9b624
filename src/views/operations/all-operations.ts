/** The page of all operations: a search, a filter, groups, and twenty rows at a time. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { type Filter, filtered } from './filter';
import { arrange } from './groups';
import { emptyJournal, journal } from './journal';
import { openRecord } from './open-record';
import { chosenGrouping, GROUPINGS, wholeJournal } from './records';
import { emptyState } from '../../foundation/ui/empty';
import { setHtml, $, haptic, setText } from '../../foundation/ui/elements';
import { seg } from '../../foundation/ui/choices';
import { clamp } from '../../foundation/helpers';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { motionReduced } from '../../foundation/ui/motion/reduced';

const ON_PAGE = 20;

let shown: HTMLElement | null = null;
/** These stay while the app runs: who comes back finds the same search. */
const filter: Filter = { type: 'all', query: '' };
let page = 0;

/** Nobody looks for notes where there are none. */
export function forgetEmptyFilter(): void {
  if (filter.type === 'note' && !engine.get()?.ops.some(({ type }) => type === 'note')) filter.type = 'all';
}

function groupings(): Markup {
  return seg(
    GROUPINGS.map(([by, label]) => [by, T(label)] as const),
    chosenGrouping(),
    'group',
  );
}

function layout(): Markup {
  const search = T('Поиск: тикер, заметка…');
  return html`<div class="win"><section class="card" id="ops-all">
    <div class="card-head"><h2 class="title">${T('Все операции')}</h2><span class="badge num" id="ops-count"></span></div>
    <div class="ops-tools" ${wholeJournal().length === 0 && html`hidden`}><label class="in search">${icon('search')}<input type="search" id="ops-query" autocomplete="off" placeholder="${search}" aria-label="${search}" value="${filter.query}"></label>
      <div class="in"><select id="ops-type" aria-label="${T('Тип')}">${vc.typeOptions(wholeJournal(), filter.type)}</select>${icon('chevD')}</div>
      <div id="ops-group" aria-label="${T('Группировка')}">${groupings()}</div></div>
    <div id="ops-list"></div><div id="ops-pages"></div>
  </section></div>`;
}

/** Whoever has operations is told that none of them fits. */
function emptyList(): Markup {
  return wholeJournal().length > 0 ? emptyState('search', { title: T('Ничего не найдено') }) : emptyJournal();
}

function draw(): void {
  if (!shown) return;
  const by = chosenGrouping();
  const found = arrange(filtered(wholeJournal(), filter), by);
  const pages = Math.ceil(found.length / ON_PAGE);
  page = clamp(page, 0, Math.max(0, pages - 1));
  const slice = found.slice(page * ON_PAGE, (page + 1) * ON_PAGE);
  setText($('#ops-count', shown), T('{n} шт.', { n: found.length }));
  setHtml($('#ops-list', shown), slice.length > 0 ? journal(found, slice, by) : emptyList());
  setHtml($('#ops-pages', shown), vc.pagerHtml(page, pages, found.length, ON_PAGE));
}

/** Another selection begins with its first page. */
function drawAnew(): void {
  page = 0;
  draw();
}

function press(event: Event): void {
  const pressed = closestTarget(event, '[data-group], [data-page], .row');
  const settings = engine.get()?.settings;
  if (!pressed || !shown || !settings) return;
  if (pressed.dataset['group'] !== undefined) {
    settings.opsGroup = pressed.dataset['group'];
    app.save();
    haptic();
    setHtml($('#ops-group', shown), groupings());
    drawAnew();
  } else if (pressed.dataset['page'] !== undefined) {
    page = Number(pressed.dataset['page']);
    draw();
    $('#ops-all', shown)?.scrollIntoView({ behavior: motionReduced() ? 'instant' : 'smooth' });
  } else openRecord(pressed);
}

views['opsall'] = {
  render(host) {
    shown = host;
    forgetEmptyFilter();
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
