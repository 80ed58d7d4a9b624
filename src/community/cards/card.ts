/**
 * Renders a post of a feed as a card. The card's buttons only carry data attributes; click-handlers.ts handles the
 * clicks.
 */
import { server } from '../../account/server';
import { clamp } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderReactions } from '../reactions/reaction-row';
import type { FeedItem, UploadedPicture } from '../rules/records';
import { renderAuthor, renderMenuButton, renderRelativeTime, renderAuthorOfXPost } from './author';
import './card.css';

const MAX_PICTURES = 4;
const MAX_TICKERS = 6;
const MAX_SOURCES = 6;
const IMAGE_ATTRIBUTES = html`alt="" loading="lazy" decoding="async" referrerpolicy="no-referrer"`;

/** Returns the pictures of a post that are stored on the app server, with their full addresses. */
export function getPostPictures({ images }: FeedItem): UploadedPicture[] {
  return (images ?? []).flatMap((picture) => {
    const url = server.mediaUrl(picture?.url);
    return url ? { ...picture, url } : [];
  });
}

function renderPictures(item: FeedItem): MarkupPart {
  const shown = getPostPictures(item).slice(0, MAX_PICTURES);
  const [first] = shown;
  if (!first) return null;
  const ratio = first.w && first.h ? clamp(first.w / first.h, 0.5, 2) : 1.5;
  const cells = shown.map(
    ({ url }, i) =>
      html`<button type="button" data-vimg="${item.id}|${i}" aria-label="${T('Фото')}"><img ${IMAGE_ATTRIBUTES} src="${url}" data-err="hide"></button>`,
  );
  return html`<div class="v-pics n${shown.length}" style="--ratio:${ratio}">${cells}</div>`;
}

function renderLinkButton(label: MarkupPart, url?: string, title?: string): Markup {
  return html`<button type="button" class="v-outlet" data-vurl="${url}" data-vtitle="${title}">${label}</button>`;
}

function renderSources({ sources, kind, url, title, author }: FeedItem): MarkupPart {
  const shown = sources?.slice(0, MAX_SOURCES) ?? [];
  if (shown.length === 0) return url && renderLinkButton([icon('globe'), T('Источник')], url, title || author);
  if (kind === 'x') return renderLinkButton(T('Открыть в X'), shown[0]?.url);
  const lead =
    shown.length > 1
      ? html`<span class="v-confirmed">${icon('check')}${T('Подтверждено изданиями: {n}', { n: shown.length })}</span>`
      : html`<span>${T('Источник')}</span>`;
  return [
    lead,
    shown.map((one) => renderLinkButton(html`<bdi class="ell">${one.name}</bdi>`, one.url, title || one.name)),
  ];
}

export function renderReplyCount({ comments }: FeedItem): Markup {
  return html`${icon('chat')}${comments || T('Ответить')}`;
}

export function renderImportantNewsBadge(): Markup {
  return html`<span class="badge v-mark" title="${T('Важная новость')}">${icon('zap')}${T('Важно')}</span>`;
}

function renderHeader(item: FeedItem, isNews: boolean): Markup {
  // News of a publication isn't written by the team, so the author gets no team badge.
  const who =
    item.kind === 'x' ? renderAuthorOfXPost(item) : renderAuthor(item.sources ? { ...item, authorRole: '' } : item);
  return html`<div class="v-head">${who}${renderRelativeTime(item.at)}${isNews && item.important && renderImportantNewsBadge()}${renderMenuButton('vmenu', item.id)}</div>`;
}

function renderActionBar(item: FeedItem, isInThread: boolean): Markup {
  const { id, feed } = item;
  const share = html`<button type="button" class="v-act" data-vshare="${id}" aria-label="${T('Поделиться')}" title="${T('Поделиться')}">${icon('send')}</button>`;
  const replies = html`<button type="button" class="v-act" data-vthread="${id}">${renderReplyCount(item)}</button>`;
  const buttons = html`<span class="v-end">${feed !== 'news' && share}${!isInThread && replies}</span>`;
  return html`<div class="v-bar">${renderReactions(id, item, buttons, true)}</div>`;
}

/**
 * Renders a post as a card. In a thread, the card shows the whole text and has no buttons that open the news reader or
 * the replies.
 */
export function renderPost(item: FeedItem, isInThread = false): Markup {
  const { id, title } = item;
  const isNews = item.feed === 'news' || Boolean(item.sources);
  const opensReader = isNews && !isInThread && html`data-vread="${id}"`;
  const isShortened = item.kind !== 'x' && opensReader;
  // The card shows only the first four lines of a shortened text, so blank lines are removed.
  const text = isShortened ? item.text?.replace(/\n\s*\n/g, '\n') : item.text;
  const cover = isNews && server.imageUrl(item.image);
  const tickers = item.symbols?.slice(0, MAX_TICKERS).map((ticker) => html`<bdi class="badge">${ticker}</bdi>`);
  const sources = renderSources(item);
  const parts = [
    renderHeader(item, isNews),
    cover &&
      html`<button type="button" class="v-cover" tabindex="-1" aria-hidden="true" ${opensReader}><img ${IMAGE_ATTRIBUTES} src="${cover}" data-err="parent"></button>`,
    title &&
      html`<h3 class="v-title" dir="auto">${opensReader ? html`<button type="button" ${opensReader}>${title}</button>` : title}</h3>`,
    text && html`<p class="v-text ${isShortened && 'cut'}" dir="auto" ${isShortened}>${text}</p>`,
    tickers?.length ? html`<div class="v-tags">${tickers}</div>` : null,
    renderPictures(item),
    sources && html`<div class="v-sources">${sources}</div>`,
    isShortened &&
      html`<button type="button" class="link v-read" ${isShortened}>${icon('expand')}${T('Читать полностью')}</button>`,
    renderActionBar(item, isInThread),
  ];
  return html`<article class="v-post" data-vpost="${id}">${parts}</article>`;
}

export function renderSkeleton(lineCount: number): Markup {
  return html`<div class="v-wait" aria-busy="true">${Array.from({ length: lineCount }, () => html`<i class="skeleton"></i>`)}</div>`;
}
