/** Shows maintenance and announcements as sheets, one after the other, when no other sheet or dialog is open. */
import { lock } from '../../account/lock';
import type { EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { setup } from '../../views/setup/setup';
import { tour } from '../../views/tour/tour';
import type { Announcement, Maintenance } from '../conditions/records';
import { markAnnouncementClosed, shown, waiting } from './announcements';
import { maintenance } from './maintenance';
import './notices.css';
import { $ } from '../../foundation/ui/elements';
import { sheetOpen } from '../../foundation/ui/sheets/stack';
import { openSheet, type Sheet } from '../../foundation/ui/sheets/sheets';
import { pad } from '../../foundation/helpers';
import { isoDate } from '../../foundation/time/days';
import { fmtDate } from '../../foundation/time/date-text';

const KIND = { info: 'bell', warn: 'zap', good: 'check' } as const;
const RETRY_MS = 1200;
const BETWEEN_MS = 450;

let started = false;
let timer: ReturnType<typeof setTimeout> | undefined;
/** The maintenance that was already shown since the app started. */
let told: string | null = null;
/** The maintenance's sheet, which closes when the maintenance ends. */
let ofMaintenance: Sheet | null = null;

export function untilText(until: EpochMilliseconds): string {
  const end = new Date(until);
  const t = `${fmtDate(isoDate(end))} ${pad(end.getHours())}:${pad(end.getMinutes())}`;
  return T('Ориентировочно до {t}', { t });
}

function showLater(ms: number): void {
  clearTimeout(timer);
  timer = setTimeout(show, ms);
}

function tell(title: string, iconMarkup: Markup, body: Markup, onClosed?: () => void): Sheet {
  return openSheet({
    title,
    cls: 'sheet-center notice-sheet',
    body: html`${iconMarkup}<div class="stretch">${body}</div>`,
    buttons: [{ text: T('Понятно'), cls: 'primary', icon: 'check', onClick: (sheet) => sheet.close() }],
    onClose() {
      onClosed?.();
      if (started) showLater(BETWEEN_MS);
    },
  });
}

export function renderNoticeIcon(name: string, kind: Announcement['kind']): Markup {
  return html`<span class="notice-sign is-${kind}">${icon(name)}</span>`;
}

/** Renders a button that closes a banner permanently. */
export function renderCloseButton(id: string): Markup {
  return html`<button type="button" class="icon-btn sm" data-dismiss="${id}" aria-label="${T('Закрыть')}">${icon('close')}</button>`;
}

function announce({ id, title, text, kind }: Announcement): void {
  const body = html`<p class="notice-text">${text}</p><p class="hint">${T('Команда Jovimar')}</p>`;
  tell(title || T('Объявление'), renderNoticeIcon(KIND[kind], kind), body, () => markAnnouncementClosed(id));
}

function tellMaintenance({ text, until, bypass }: Maintenance): void {
  const diary = T(
    'Дневник работает: портфель, активы и операции хранятся на устройстве, котировки приходят прямо с бирж. Аккаунт, «Ruzer» и копия данных вернутся, когда работы закончатся.',
  );
  const admin = T('Так это видят пользователи. Вы администратор: у вас аккаунт, «Ruzer» и копия данных работают.');
  const body = html`<p class="notice-text">${text || T('Сервер Jovimar временно недоступен. Попробуйте позже.')}</p>
    ${until !== null && html`<p class="notice-until">${untilText(until)}</p>`}<p class="hint">${diary}</p>${bypass && html`<p class="hint">${admin}</p>`}`;
  ofMaintenance = tell(T('Технические работы'), renderNoticeIcon('cloud', 'warn'), body);
}

/** Shows the details of the maintenance after a click on its notice. */
export function openStrip(): void {
  const state = maintenance();
  if (state) tellMaintenance(state);
}

function screenHeld(): boolean {
  return Boolean(lock.isLocked() || sheetOpen() || setup.isOpen() || tour.isOpen() || $('#splash, .toast'));
}

/**
 * Shows the next sheet if the screen is free: first the maintenance, then announcements. Does nothing before the app
 * has started.
 */
export function show(): void {
  clearTimeout(timer);
  if (!started) return;
  const state = maintenance();
  if (!state) ofMaintenance?.close();
  const key = state && `${state.text}|${state.until}`;
  const next = waiting();
  if (screenHeld()) showLater(RETRY_MS);
  else if (state && key !== told) {
    told = key;
    tellMaintenance(state);
  } else if (next) {
    shown.add(next.id);
    announce(next);
  }
}

export function enableNotices(): void {
  started = true;
}

/** Lets announcements for every start and the maintenance be shown again. */
export function resetShownNotices(): void {
  shown.clear();
  told = null;
}
