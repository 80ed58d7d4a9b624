/** A web page with a single post, for people without the app. It contains no scripts. */
import type { FastifyPluginAsync, FastifyReply } from 'fastify';
import type { FeedItem } from '../../../src/community/rules/records';
import { html, type Markup, type MarkupPart, trustAsHtml } from '../../../src/foundation/text/markup';
import { getClientInfo, type Language } from '../../requests/kit/client-info';
import { HttpError } from '../../requests/kit/http-error';
import { toSingleLine } from '../../requests/kit/user-text';
import type { CommunityServices } from '../services';
import { toFeedItem } from './feed-items';
import { findPostOrReply, getRawFeedRecordParams } from './record-params';

const TEXTS = {
  ru: {
    name: 'Ruzer',
    gone: 'Запись удалена или скрыта',
    source: 'Открыть источник',
    app: 'Открыть Jovimar',
    closed: 'Технические работы',
    later: 'Запись откроется, когда они закончатся.',
  },
  en: {
    name: 'Voice',
    gone: 'This post was deleted or hidden',
    source: 'Open the source',
    app: 'Open Jovimar',
    closed: 'Under maintenance',
    later: 'The post will open once it is over.',
  },
  zh: {
    name: '声音',
    gone: '该内容已被删除或隐藏',
    source: '打开来源',
    app: '打开 Jovimar',
    closed: '系统维护中',
    later: '维护结束后即可查看该内容。',
  },
};

const CONTENT_SECURITY_POLICY =
  "default-src 'none'; img-src 'self'; style-src 'unsafe-inline'; base-uri 'none'; frame-ancestors 'none'";

const STYLE = trustAsHtml(`
  :root { color-scheme: light dark; font: 16px/1.55 system-ui, sans-serif }
  body { max-width: 640px; margin: 0 auto; padding: 32px 16px }
  header { display: flex; justify-content: space-between; margin-bottom: 16px }
  article { padding: 20px 24px; border: 1px solid #8884; border-radius: 16px; background: #8881; overflow: hidden }
  h1 { margin: 8px 0; font-size: 22px; line-height: 1.3 }
  b, h1, p { overflow-wrap: anywhere }
  p { margin: 8px 0; white-space: pre-wrap }
  time { display: block; font-size: 14px; opacity: .65 }
  img { display: block; max-width: 100%; height: auto; margin-top: 12px; border-radius: 10px }
  a { color: light-dark(#1f5fd6, #7fb0ff); text-decoration: none }`);

function renderPost({ author, at = '', title, text, images = [], url }: FeedItem, language: Language): Markup {
  const day = new Date(at).toLocaleDateString(language, { dateStyle: 'long', timeZone: 'UTC' });
  const pictures = images.map((image) => html`<img src="${image.url}" width="${image.w}" height="${image.h}" alt="">`);
  const source = url?.startsWith('https://') && html`<a href="${url}" rel="noreferrer">${TEXTS[language].source}</a>`;
  const heading = title && html`<h1 dir="auto">${title}</h1>`;
  return html`<b><bdi>${author}</bdi></b><time datetime="${at}">${day}</time>${heading}<p dir="auto">${text}</p>${pictures}${source}`;
}

interface PageContent {
  title: string;
  text: string;
  body: MarkupPart;
}

function createPostContent(item: FeedItem | null, language: Language): PageContent {
  const { gone } = TEXTS[language];
  if (!item) return { title: gone, text: '', body: gone };
  return { title: item.title || item.author || '', text: item.text ?? '', body: renderPost(item, language) };
}

/**
 * Returns the content of the page that is shown during maintenance. `ownerMessage` is what the server's owner has
 * written about the maintenance; it may be empty.
 */
function createMaintenanceContent(ownerMessage: string, language: Language): PageContent {
  const { closed, later } = TEXTS[language];
  return {
    title: closed,
    text: ownerMessage,
    body: html`<h1>${closed}</h1>${ownerMessage && html`<p dir="auto">${ownerMessage}</p>`}<p>${later}</p>`,
  };
}

function renderPage({ title, text, body }: PageContent, language: Language): string {
  const { app, name } = TEXTS[language];
  const description = toSingleLine(text).slice(0, 200);
  return html`<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title} · Jovimar</title>
<meta property="og:title" content="${title}">
<meta property="og:description" content="${description}">
<style>${STYLE}</style>
<header><b>${name}</b><a href="/#voice">${app}</a></header>
<article>${body}</article>
</html>`.toString();
}

function sendPage(
  reply: FastifyReply,
  status: number,
  createContent: (language: Language) => PageContent,
): FastifyReply {
  const { language } = getClientInfo(reply.request);
  reply.code(status).header('Content-Security-Policy', CONTENT_SECURITY_POLICY).type('text/html; charset=utf-8');
  return reply.send(renderPage(createContent(language), language));
}

export function sharedPostPageRoutes(services: CommunityServices): FastifyPluginAsync {
  return async (api) => {
    // During maintenance the response is an HTML page, because users open these links in a browser, which would show
    // the usual JSON response as plain text.
    api.setErrorHandler(async (error, _, reply) => {
      if (!(error instanceof HttpError && error.code === 'maintenance')) throw error;
      return sendPage(reply, error.statusCode, (language) => createMaintenanceContent(error.message, language));
    });
    api.get('/share/:feed/:id', async (request, reply) => {
      const post = findPostOrReply(services.records, getRawFeedRecordParams(request));
      const item = post && toFeedItem(services, post, undefined);
      return sendPage(reply, post ? 200 : 404, (language) => createPostContent(item, language));
    });
  };
}
