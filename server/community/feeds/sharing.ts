/** The page of one post, for somebody without the app. It runs no script. */
import type { FastifyPluginAsync } from 'fastify';
import type { FeedItem } from '../../../src/community/rules/records';
import { html, type Markup, trusted } from '../../../src/foundation/text/markup';
import { callerOf, type Language } from '../../requests/caller';
import { oneLine } from '../../requests/typed-text';
import type { Desk } from '../desk';
import { itemOf } from './answers';
import { lookUp, placeOf } from './places';

const TEXTS = {
  ru: { gone: 'Запись удалена или скрыта', source: 'Открыть источник', app: 'Открыть Jovimar' },
  en: { gone: 'This post was deleted or hidden', source: 'Open the source', app: 'Open Jovimar' },
  zh: { gone: '该内容已被删除或隐藏', source: '打开来源', app: '打开 Jovimar' },
};

const POLICY = "default-src 'none'; img-src 'self'; style-src 'unsafe-inline'; base-uri 'none'; frame-ancestors 'none'";

const STYLE = trusted(`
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

function card({ author, at = '', title, text, images = [], url }: FeedItem, language: Language): Markup {
  const day = new Date(at).toLocaleDateString(language, { dateStyle: 'long', timeZone: 'UTC' });
  const pictures = images.map((image) => html`<img src="${image.url}" width="${image.w}" height="${image.h}" alt="">`);
  const source = url?.startsWith('https://') && html`<a href="${url}" rel="noreferrer">${TEXTS[language].source}</a>`;
  const heading = title && html`<h1 dir="auto">${title}</h1>`;
  return html`<b><bdi>${author}</bdi></b><time datetime="${at}">${day}</time>${heading}<p dir="auto">${text}</p>${pictures}${source}`;
}

function pageOf(item: FeedItem | null, language: Language): Markup {
  const { gone, app } = TEXTS[language];
  const title = item ? item.title || item.author : gone;
  const lead = oneLine(item?.text ?? '').slice(0, 200);
  return html`<!doctype html>
<html lang="${language}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title} · Jovimar</title>
<meta property="og:title" content="${title}">
<meta property="og:description" content="${lead}">
<style>${STYLE}</style>
<header><b>Ruzer</b><a href="/#voice">${app}</a></header>
<article>${item ? card(item, language) : gone}</article>
</html>`;
}

export function sharing(desk: Desk): FastifyPluginAsync {
  return async (api) => {
    api.get('/share/:feed/:id', async (request, reply) => {
      const post = lookUp(desk.records, placeOf(request));
      const page = pageOf(post && itemOf(desk, post, undefined), callerOf(request).language);
      reply.code(post ? 200 : 404).header('Content-Security-Policy', POLICY);
      return reply.type('text/html; charset=utf-8').send(page.toString());
    });
  };
}
