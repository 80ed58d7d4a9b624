/** The screen for adding operations, which also lists the latest ones. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { isLocked } from '../../forms/manual-entry';
import { disambiguate, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { arrangeOperations } from './arrange-tiles';
import { openOperationsHelp } from './help';
import { renderEmptyJournal, journal } from './journal';
import { openRecord } from './open-record';
import { resetEmptyFilter } from './all-operations';
import { cancelDrag, held, wasJustDragged } from './tile-drag';
import { renderActionTiles, mountActionTiles, openActionForm } from './tiles';
import { getJournalGrouping, GROUPINGS, getJournal } from './records';
import './operations.css';
import { $, setHtml, haptic, setText } from '../../foundation/ui/elements';
import { seg } from '../../foundation/ui/choices';
import { closestTarget } from '../../foundation/ui/click-delegation';

const COUNTS = [5, 10, 20] as const;

let shown: HTMLElement | null = null;

function chosenCount(): (typeof COUNTS)[number] {
  const stored = engine.get()?.settings.opsRecent;
  return COUNTS.find((count) => count === stored) ?? 10;
}

/**
 * Renders the card that replaces the tiles if operations can't be added by hand. It shows the linked account or the
 * members of a combined portfolio, from which the operations come.
 */
function connection(): Markup | undefined {
  return isLocked() ? QZ.apiui?.cardHtml() : undefined;
}

function newEntry(): Markup {
  const arrange = T('Группы и порядок операций');
  return html`<section class="card" id="ops-new"><div class="card-head"><h2 class="title">${T('Новая операция')}</h2>${vc.helpBtn('ops')}
    <button type="button" class="icon-btn sm" data-oparrange title="${arrange}" aria-label="${arrange}">${icon('edit')}</button></div><div id="op-area"></div></section>`;
}

function choices(): Markup {
  const counts = COUNTS.map((count) => [count, count] as const);
  const groupings = GROUPINGS.map(([by, label]) => [by, T(label)] as const);
  return html`<div><span class="field-l">${T('Показывать')}</span>${seg(counts, chosenCount(), 'count')}</div>
    <div><span class="field-l">${T('Группировка')}</span>${seg(groupings, getJournalGrouping(), 'group')}</div>`;
}

function layout(): Markup {
  return html`<div class="ops"><div class="win">${connection() ?? newEntry()}</div><div class="win"><section class="card" id="ops-recent">
    <div class="card-head"><h2 class="title">${T('Последние операции')}</h2><button type="button" class="link" data-all id="ops-every">${T(disambiguate('Все', 'Все последние операции'))}<span class="badge num" id="ops-total"></span>${icon('chevR')}</button></div>
    <div class="ops-choices" id="ops-choices"></div><div id="ops-latest"></div>
    <button type="button" class="link more" data-all id="ops-more">${T('Все операции')}${icon('chevR')}</button></section></div></div>`;
}

function hide(selector: string, isHidden: boolean): void {
  const element = shown && $(selector, shown);
  if (element) element.hidden = isHidden;
}

function drawLatest(): void {
  if (!shown) return;
  const all = getJournal();
  const recentRecords = all.slice(0, chosenCount());
  setHtml($('#ops-choices', shown), all.length > 0 ? choices() : html``);
  setText($('#ops-total', shown), String(all.length));
  setHtml(
    $('#ops-latest', shown),
    recentRecords.length > 0 ? journal(recentRecords, recentRecords, getJournalGrouping()) : renderEmptyJournal(),
  );
  hide('#ops-every', all.length === 0);
  hide('#ops-more', all.length <= recentRecords.length);
}

function choose<Key extends keyof Settings>(key: Key, value: Settings[Key]): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings[key] = value;
  app.save();
  haptic();
  drawLatest();
}

function arrange(): Sheet {
  return arrangeOperations(() => {
    const area = shown && $('#op-area', shown);
    if (area) renderActionTiles(area);
  });
}

function press(event: Event): void {
  const target = closestTarget(
    event,
    '[data-help], [data-oparrange], [data-all], [data-count], [data-group], [data-action], .row',
  );
  if (!target) return;
  const { help, oparrange, all, count, group, action } = target.dataset;
  if (help !== undefined) openOperationsHelp();
  else if (all !== undefined) {
    haptic();
    app.go('opsall', { dir: 1 });
  } else if (count !== undefined) choose('opsRecent', Number(count));
  else if (group !== undefined) choose('opsGroup', group);
  else if (wasJustDragged()) return;
  else if (oparrange !== undefined) arrange();
  else if (action !== undefined) openActionForm(action);
  else openRecord(target);
}

views['operations'] = {
  render(host) {
    shown = host;
    resetEmptyFilter();
    setHtml(host, layout());
    host.addEventListener('click', press);
    const area = $('#op-area', host);
    if (area) mountActionTiles(area);
    drawLatest();
  },
  update() {},
  destroy() {
    cancelDrag();
    shown = null;
  },
};

/** The cloud synchronisation waits while the user drags a tile. */
QZ.opsDrag = held;
QZ.arrangeOperations = arrange;
