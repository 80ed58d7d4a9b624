/**
 * Parts that the pages of the article library share, such as covers, badges, buttons and messages. Also loads the data
 * of these pages again after a failure.
 */
import { shrinkHeaderTextsToFit } from '../../app/pages/navigation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { SECOND } from '../../foundation/time/durations';
import { getRandomDelay } from '../../foundation/time/waiting';
import { stringOrEmpty } from '../../foundation/type-guards';
import { renderEmptyState, renderLoadingState } from '../../foundation/ui/empty-state';
import { resolvePictureUrl } from '../markdown/urls';
import type { LibraryCard } from '../rules/articles';
import './library.css';
import { $, setText } from '../../foundation/ui/elements';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { formatNumber } from '../../foundation/text/numbers';

/**
 * Renders the whole cover picture over a blurred copy of it that fills the frame. Returns null if there is no picture.
 */
export function renderArticleCover(imageUrl: string | null): Markup | null {
  const source = resolvePictureUrl(imageUrl);
  if (!source) return null;
  const picture = html`<img src="${source}" alt="" loading="lazy">`;
  return html`<span class="lib-cover">${picture}${picture}</span>`;
}

export function renderArticleMeta({ author, at, minutes, views = 0 }: LibraryCard): Markup {
  const moment = Date.parse(stringOrEmpty(at));
  const day = moment > 0 && getDayOfMoment(moment);
  const read = views > 0 && html`<span>${icon('eye')}${formatNumber(views, 0)}</span>`;
  return html`<span class="lib-meta"><bdi>${author?.nick || 'Jovimar'}</bdi>${day && html`<span>${formatDate(day)}</span>`}<span>${T('{n} мин', { n: minutes || 1 })}</span>${read}</span>`;
}

export function renderArticleBadges(
  status: LibraryCard['status'],
  tags: readonly string[],
  pinned = false,
): Markup | null {
  const marks = [
    pinned && html`<span class="badge lib-pinned">${T('Закреплено')}</span>`,
    status === 'draft' && html`<span class="badge warn">${T('Черновик')}</span>`,
    ...tags.map((tag) => html`<bdi>#${tag}</bdi>`),
  ].filter(Boolean);
  return marks.length > 0 ? html`<span class="lib-top">${marks}</span>` : null;
}

function renderPane(state: Markup): Markup {
  return html`<div class="win"><section class="card" role="status">${state}</section></div>`;
}

export function renderMessageCard(text: string, iconName = 'book'): Markup {
  return renderPane(renderEmptyState(iconName, { text }));
}

export function renderLoadingCard(): Markup {
  return renderPane(renderLoadingState(T('Загрузка…')));
}

const RETRY_INTERVAL = 5 * SECOND;
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/**
 * Loads the page's data again some seconds after a failure. There is only one timer, because one page is shown at a
 * time.
 */
export function scheduleLibraryPageRetry(isOnScreen: () => boolean, load: () => unknown): void {
  clearTimeout(retryTimer);
  retryTimer = setTimeout(() => isOnScreen() && load(), getRandomDelay(RETRY_INTERVAL));
}

export function renderServerNotConfiguredMessage(): Markup {
  return renderMessageCard(T('Библиотека берёт статьи с сервера приложения — в этой сборке он не настроен.'));
}

export function renderButton(action: string, text: string, iconName: string, cls = ''): Markup {
  return html`<button type="button" class="btn ${cls}" data-${action}>${iconName && icon(iconName)}${text}</button>`;
}

export function renderField(label: string, control: Markup, hint = ''): Markup {
  return html`<label class="field"><span class="field-l">${label}${hint && html`<small class="lib-hint">${hint}</small>`}</span>${control}</label>`;
}

export function setPageHeaderText(line: 'title' | 'sub', text: string): void {
  setText($(`#top-${line}`), text);
  shrinkHeaderTextsToFit();
}
