/** The screen for adding operations, which also lists the latest ones. */
import { app } from '../../app/app';
import type { JournalRecord } from '../../app/kit/operations/journal';
import { vc } from '../../app/vc';
import { views } from '../../app/views';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { isManualEntryLocked } from '../../forms/manual-entry';
import { choosePhraseForAmbiguousWord, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { openOperationTileArranger } from './arrange-operations';
import { openOperationsHelp } from './help';
import { renderEmptyJournal, renderGroupedJournal } from './journal';
import { openClickedJournalRecord } from './open-record';
import { resetNotesFilterIfNoNotes } from './all-operations';
import { cancelTileDrag, getCurrentTileDrag, hasTileDragJustEnded } from './tile-drag';
import { renderActionTiles, mountDraggableActionTiles, openActionForm } from './action-tiles';
import { getJournalGrouping, JOURNAL_GROUPINGS, listJournalRecords } from './journal-records';
import './operations.css';
import { $, setHtml, vibrate, setText } from '../../foundation/ui/elements';
import { renderAfterPointerUp } from '../../foundation/ui/after-pointer-up';
import { renderSegmentedControl } from '../../foundation/ui/choices';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

const RECENT_COUNTS = [5, 10, 20] as const;

let screenElement: HTMLElement | null = null;
/**
 * The records from which the list was drawn. If `listJournalRecords` returns others, for example after midnight, the
 * list is outdated.
 */
let drawnRecords: readonly JournalRecord[] | null = null;

function getRecentCount(): (typeof RECENT_COUNTS)[number] {
  const stored = engine.get()?.settings.opsRecent;
  return RECENT_COUNTS.find((count) => count === stored) ?? 10;
}

/**
 * Renders the card that replaces the tiles if operations can't be added by hand. It shows where the operations come
 * from: a connected exchange account, a wallet, or the members of a combined portfolio.
 */
function renderConnectionCard(): Markup | undefined {
  return isManualEntryLocked() ? QZ.apiui?.cardHtml() : undefined;
}

function renderNewOperationCard(): Markup {
  const arrange = T('Группы и порядок операций');
  return html`<section class="card" id="ops-new"><div class="card-head"><h2 class="title">${T('Новая операция')}</h2>${vc.helpBtn('ops')}
    <button type="button" class="icon-btn sm" data-oparrange title="${arrange}" aria-label="${arrange}">${icon('edit')}</button></div><div id="op-area"></div></section>`;
}

function renderListOptions(): Markup {
  const counts = RECENT_COUNTS.map((count) => [count, count] as const);
  const groupings = JOURNAL_GROUPINGS.map(([by, label]) => [by, T(label)] as const);
  return html`<div><span class="field-l">${T('Показывать')}</span>${renderSegmentedControl(counts, getRecentCount(), 'count')}</div>
    <div><span class="field-l">${T('Группировка')}</span>${renderSegmentedControl(groupings, getJournalGrouping(), 'group')}</div>`;
}

function renderLayout(): Markup {
  return html`<div class="ops"><div class="win">${renderConnectionCard() ?? renderNewOperationCard()}</div><div class="win"><section class="card" id="ops-recent">
    <div class="card-head"><h2 class="title">${T('Последние операции')}</h2><button type="button" class="link" data-all id="ops-every">${T(choosePhraseForAmbiguousWord('Все', 'Все последние операции'))}<span class="badge num" id="ops-total"></span>${icon('chevR')}</button></div>
    <div class="ops-choices" id="ops-choices"></div><div id="ops-latest"></div>
    <button type="button" class="link more" data-all id="ops-more">${T('Все операции')}${icon('chevR')}</button></section></div></div>`;
}

function setHidden(selector: string, isHidden: boolean): void {
  const element = screenElement && $(selector, screenElement);
  if (element) element.hidden = isHidden;
}

function drawRecentOperations(): void {
  if (!screenElement) return;
  const all = (drawnRecords = listJournalRecords());
  const recentRecords = all.slice(0, getRecentCount());
  setHtml($('#ops-choices', screenElement), all.length > 0 ? renderListOptions() : html``);
  setText($('#ops-total', screenElement), String(all.length));
  setHtml(
    $('#ops-latest', screenElement),
    recentRecords.length > 0
      ? renderGroupedJournal(recentRecords, recentRecords, getJournalGrouping())
      : renderEmptyJournal(),
  );
  setHidden('#ops-every', all.length === 0);
  setHidden('#ops-more', all.length <= recentRecords.length);
}

function saveListOption<Key extends keyof Settings>(key: Key, value: Settings[Key]): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings[key] = value;
  app.save();
  vibrate();
  drawRecentOperations();
}

function openArranger(): Sheet {
  return openOperationTileArranger(() => {
    const area = screenElement && $('#op-area', screenElement);
    if (area) renderActionTiles(area);
  });
}

function handleClick(event: Event): void {
  const target = findClosestTarget(
    event,
    '[data-help], [data-oparrange], [data-all], [data-count], [data-group], [data-action], .row',
  );
  if (!target) return;
  const { help, oparrange, all, count, group, action } = target.dataset;
  if (help !== undefined) openOperationsHelp();
  else if (all !== undefined) {
    vibrate();
    app.go('opsall', { dir: 1 });
  } else if (count !== undefined) saveListOption('opsRecent', Number(count));
  else if (group !== undefined) saveListOption('opsGroup', group);
  else if (hasTileDragJustEnded()) return;
  else if (oparrange !== undefined) openArranger();
  else if (action !== undefined) openActionForm(action);
  else openClickedJournalRecord(target);
}

views['operations'] = {
  render(host) {
    screenElement = host;
    resetNotesFilterIfNoNotes();
    setHtml(host, renderLayout());
    host.addEventListener('click', handleClick);
    const area = $('#op-area', host);
    if (area) mountDraggableActionTiles(area);
    drawRecentOperations();
  },
  update() {
    if (drawnRecords !== listJournalRecords()) renderAfterPointerUp(drawRecentOperations);
  },
  destroy() {
    cancelTileDrag();
    screenElement = null;
  },
};

/**
 * Returns the current press or drag of an operation's tile, or null if no tile is pressed. Cloud synchronisation calls
 * this function, because it waits until the tile is released.
 */
QZ.opsDrag = getCurrentTileDrag;
QZ.arrangeOperations = openArranger;
