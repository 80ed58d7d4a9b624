/** The header of a post or a reply: who wrote it, and when. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { formatRelativeTime } from '../../foundation/time/date-text';
import { $, setText } from '../../foundation/ui/elements';
import { renderAvatar } from '../people/avatar';
import { renderUserName } from '../people/name';
import type { RecordAuthor, FeedItem } from '../rules/records';

const STAFF_ROLES = new Set<unknown>(['admin', 'official']);

export function renderAuthor(record: RecordAuthor, avatarSize = 32): Markup {
  const avatarAndName = html`${renderAvatar(record.avatar, record.author || 'JV', avatarSize, record.glow)}${renderUserName(record.author || T('Аноним'), record)}`;
  const line = record.authorId
    ? html`<button type="button" class="v-who" data-vuser="${record.authorId}">${avatarAndName}</button>`
    : html`<span class="v-who">${avatarAndName}</span>`;
  return html`${line}${STAFF_ROLES.has(record.authorRole) && html`<span class="badge v-mark">${T('команда')}</span>`}`;
}

/** Renders the author of a post from the social network X, who has no profile in this app. */
export function renderAuthorOfXPost({ author, handle }: FeedItem): Markup {
  const [initial = '?'] = String(author ?? '');
  return html`<span class="v-who"><span class="v-disc" aria-hidden="true">${initial}</span><bdi>${author}</bdi>
    <span role="img" aria-label="X">𝕏</span>${handle && html`<bdi class="v-time">${handle}</bdi>`}</span>`;
}

/** Returns the time in milliseconds since 1970, or null if the date is missing or invalid. */
export function parseTimestamp(date: string | number | undefined): number | null {
  return (date && new Date(date).getTime()) || null;
}

export function renderRelativeTime(date: string | number | undefined): MarkupPart {
  const timestamp = parseTimestamp(date);
  return timestamp && html`<span class="v-time">${formatRelativeTime(timestamp)}</span>`;
}

/** Updates the text that tells how long ago a post was written, on a card that is already on the page. */
export function updateRelativeTime(card: Element | null, date: string | number | undefined): void {
  const timestamp = card && parseTimestamp(date);
  if (timestamp) setText($('.v-head > .v-time', card), formatRelativeTime(timestamp));
}

export function renderMenuButton(dataAttribute: string, id: string): Markup {
  return html`<button type="button" class="icon-btn sm v-menu" data-${dataAttribute}="${id}" aria-label="${T('Ещё')}">${icon('more')}</button>`;
}
