/** Shows maintenance and announcements as sheets, one after the other, when no other sheet or dialog is open. */
import { lock } from '../../account/lock';
import type { EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { portfolioSetup } from '../../views/setup/setup';
import { tour } from '../../views/tour/tour';
import type { Announcement, Maintenance } from '../conditions/parse-conditions';
import { markAnnouncementClosed, shownAnnouncementIds, getNextUnseenAnnouncement } from './announcements';
import { getCurrentMaintenance } from './maintenance';
import './notices.css';
import { $ } from '../../foundation/ui/elements';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';
import { openSheet, type Sheet } from '../../foundation/ui/sheets/sheets';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

const KIND_ICONS = { info: 'bell', warn: 'zap', good: 'check' } as const;
const RETRY_MS = 1200;
const PAUSE_MS = 450;

let isEnabled = false;
let timer: ReturnType<typeof setTimeout> | undefined;
/**
 * Identifies the maintenance notice that was last shown, by its text and the time when the maintenance ends. Null after
 * the app has started or has returned after a long time in the background, so that the notice is shown again.
 */
let shownMaintenance: string | null = null;
/** The maintenance's sheet, which closes when the maintenance ends. */
let maintenanceSheet: Sheet | null = null;

export function describeMaintenanceEnd(until: EpochMilliseconds): string {
  return T('Ориентировочно до {t}', { t: `${formatDate(getDayOfMoment(until))} ${formatTime(until, false)}` });
}

function scheduleShow(ms: number): void {
  clearTimeout(timer);
  timer = setTimeout(showNextNotice, ms);
}

function openNoticeSheet(title: string, iconMarkup: Markup, body: Markup, onClosed?: () => void): Sheet {
  return openSheet({
    title,
    cls: 'sheet-center notice-sheet',
    body: html`${iconMarkup}<div class="stretch">${body}</div>`,
    buttons: [{ text: T('Понятно'), cls: 'primary', icon: 'check', onClick: (sheet) => sheet.close() }],
    onClose() {
      onClosed?.();
      if (isEnabled) scheduleShow(PAUSE_MS);
    },
  });
}

export function renderNoticeIcon(iconName: string, kind: Announcement['kind']): Markup {
  return html`<span class="notice-sign is-${kind}">${icon(iconName)}</span>`;
}

/** Renders a button that closes a banner permanently. */
export function renderDismissButton(bannerId: string): Markup {
  return html`<button type="button" class="icon-btn sm" data-dismiss="${bannerId}" aria-label="${T('Закрыть')}">${icon('close')}</button>`;
}

function showAnnouncement({ id, title, text, kind }: Announcement): void {
  const body = html`<p class="notice-text">${text}</p><p class="hint">${T('Команда Jovimar')}</p>`;
  openNoticeSheet(title || T('Объявление'), renderNoticeIcon(KIND_ICONS[kind], kind), body, () =>
    markAnnouncementClosed(id),
  );
}

function showMaintenance({ text, until, bypass }: Maintenance): void {
  const diary = T(
    'Дневник работает: портфель, активы и операции хранятся на устройстве, котировки приходят прямо с бирж. Аккаунт, «Ruzer» и копия данных вернутся, когда работы закончатся.',
  );
  const admin = T('Так это видят пользователи. Вы администратор: у вас аккаунт, «Ruzer» и копия данных работают.');
  const body = html`<p class="notice-text">${text || T('Сервер Jovimar временно недоступен. Попробуйте позже.')}</p>
    ${until !== null && html`<p class="notice-until">${describeMaintenanceEnd(until)}</p>`}<p class="hint">${diary}</p>${bypass && html`<p class="hint">${admin}</p>`}`;
  maintenanceSheet = openNoticeSheet(T('Технические работы'), renderNoticeIcon('cloud', 'warn'), body);
}

/** Shows the details of the maintenance after a click on its notice. */
export function openMaintenanceDetails(): void {
  const state = getCurrentMaintenance();
  if (state) showMaintenance(state);
}

function isScreenOccupied(): boolean {
  return Boolean(lock.isLocked() || isSheetOpen() || portfolioSetup.isOpen() || tour.isOpen() || $('#splash, .toast'));
}

/**
 * Shows the next notice as a sheet: first the maintenance, then announcements. While another sheet, a dialog, a toast
 * or the lock screen is shown, tries again about every second. Does nothing before the app has started.
 */
export function showNextNotice(): void {
  clearTimeout(timer);
  if (!isEnabled) return;
  const state = getCurrentMaintenance();
  if (!state) maintenanceSheet?.close();
  const key = state && `${state.text}|${state.until}`;
  const next = getNextUnseenAnnouncement();
  if (isScreenOccupied()) scheduleShow(RETRY_MS);
  else if (state && key !== shownMaintenance) {
    shownMaintenance = key;
    showMaintenance(state);
  } else if (next) {
    shownAnnouncementIds.add(next.id);
    showAnnouncement(next);
  }
}

export function enableNoticeSheets(): void {
  isEnabled = true;
}

/**
 * Forgets which notices were shown since the app's start, so that the notice about maintenance and the announcements
 * for every start can be shown again.
 */
export function forgetNoticesShownSinceStart(): void {
  shownAnnouncementIds.clear();
  shownMaintenance = null;
}
