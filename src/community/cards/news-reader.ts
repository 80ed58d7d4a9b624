/** The sheet with a whole news article. If the server doesn't return the article, the text of the post is shown. */
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { openWebPageInReader, parseWebUrl } from '../kit/open-url';
import type { FeedItem, NewsArticle } from '../rules/records';
import { parseTimestamp } from './author';
import { renderImportantNewsBadge, renderSkeleton } from './card';
import { $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

function getNewsSource(item: FeedItem, article: NewsArticle | null) {
  const first = item.sources?.[0];
  return {
    url: article?.source?.url || item.url || first?.url,
    name: article?.source?.name || first?.name || item.author,
  };
}

function renderArticle(item: FeedItem, article: NewsArticle | null): Markup {
  const picture = server.imageUrl(article?.image || item.image);
  const title = article?.title || item.title;
  const { name } = getNewsSource(item, article);
  const at = parseTimestamp(item.at);
  const details = [
    name && html`<bdi>${name}</bdi>`,
    at && `${formatDate(getDayOfMoment(at))}, ${formatTime(at, false)}`,
    item.important && renderImportantNewsBadge(),
  ].filter(Boolean);
  const paragraphs = article?.paragraphs?.length ? article.paragraphs : (item.text ?? '').split(/(?:\r?\n){2,}/);
  return html`${picture && html`<img src="${picture}" alt="" referrerpolicy="no-referrer" data-err="remove">`}
    ${title && html`<h3 class="v-title" dir="auto">${title}</h3>`}
    <p class="v-time">${details.map((fact, i) => [i > 0 && ' · ', fact])}</p>
    ${paragraphs.filter((text) => text.trim()).map((text) => html`<p class="v-text" dir="auto">${text}</p>`)}`;
}

export async function openNewsReader(item: FeedItem): Promise<void> {
  const isFromX = item.kind === 'x';
  let source = getNewsSource(item, null);
  const sheet = openSheet({
    title: isFromX ? item.author || T('Пост') : T('Новость'),
    cls: 'v-reader',
    body: html`<i class="skeleton v-cover"></i>${renderSkeleton(4)}`,
    buttons: [
      {
        text: isFromX ? T('Открыть в X') : T('Открыть источник'),
        cls: 'primary',
        icon: 'globe',
        onClick: () => openWebPageInReader(source.url, item.title || source.name),
      },
    ],
  });
  const article = await server.article<NewsArticle | null>(item.id).catch(() => null);
  if (sheet.closed) return;
  source = getNewsSource(item, article);
  setInnerHtml(sheet.body, renderArticle(item, article));
  $('button', sheet.foot)?.toggleAttribute('disabled', !parseWebUrl(source.url));
}
