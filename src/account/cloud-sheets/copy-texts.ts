/** Texts and markup that describe a copy of the diary. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getSyncErrorText } from '../cloud/sync-error-text';
import type { DiaryCounts } from '../merge/backup-data';
import { formatNumber } from '../../foundation/text/numbers';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

const KB = 1024;
const MB = KB * KB;

export function formatDateAndTime(timestamp: number | null | undefined): string {
  return timestamp ? `${formatDate(getDayOfMoment(timestamp))} ${formatTime(timestamp, false)}` : '—';
}

export function formatSize(bytes: number): string {
  return bytes > MB ? `${formatNumber(bytes / MB, 1)} ${T('МБ')}` : `${Math.max(1, Math.round(bytes / KB))} ${T('КБ')}`;
}

export function formatDiaryCounts({ days, ops }: DiaryCounts): string {
  return T('дней: {n}, операций: {o}', { n: days, o: ops });
}

export function renderLoadingText(text: string): Markup {
  return html`<p class="copy-wait sub" role="status"><i class="spinner"></i>${text}</p>`;
}

export function renderSyncError(error: unknown): Markup {
  return html`<p class="warnbox" role="alert">${icon('info')}${getSyncErrorText(error)}</p>`;
}
