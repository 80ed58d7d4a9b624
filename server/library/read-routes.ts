/**
 * The HTTP routes to read the library. The usual list contains no drafts, not even for admins, because devices store
 * it. Admins request the drafts separately.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { LibraryPage } from '../../src/community/rules/articles';
import { DAY } from '../../src/foundation/time/durations';
import { getClientNetwork } from '../requests/kit/client-info';
import { createQueryValidationOptions } from '../requests/kit/query';
import { AsyncCache } from '../async-cache';
import { createNotFoundError } from '../requests/kit/http-error';
import type { ArticleCursor } from './article-store';
import { requireArticle, toLibraryCard, type LibraryServices, loadFullArticle } from './services';

const ARTICLES_PER_PAGE = 20;

const LIST_QUERY = createQueryValidationOptions({
  tag: Type.Optional(Type.String()),
  drafts: Type.Optional(Type.String()),
  cursor: Type.Optional(Type.String({ pattern: '^[01]-\\d{1,15}-\\w+$' })),
});

function parseCursor(cursor: string): ArticleCursor {
  const [pinned, at, id = ''] = cursor.split('-');
  return { pinned: Number(pinned), at: Number(at), id };
}

export function libraryReadRoutes(services: LibraryServices): FastifyPluginAsyncTypebox {
  const { auth, articles } = services;
  /**
   * Remembers for a day which reader has opened which article, so that a reader counts as only one view of an article
   * per day.
   */
  const countedReaders = new AsyncCache<void>(DAY, 50_000);
  return async (api) => {
    api.get('/library', LIST_QUERY, async (request): Promise<LibraryPage> => {
      const { tag = null, cursor } = request.query;
      const status = request.query.drafts === '1' ? 'draft' : 'published';
      const viewer = status === 'draft' ? auth.requireAdmin(request) : auth.findSignedIn(request);
      const found = articles.list(status, tag, cursor ? parseCursor(cursor) : null, ARTICLES_PER_PAGE + 1);
      const last = found.length > ARTICLES_PER_PAGE ? found[ARTICLES_PER_PAGE - 1] : undefined;
      return {
        items: found.slice(0, ARTICLES_PER_PAGE).map(toLibraryCard),
        tags: articles.listTags(),
        next: last ? `${last.pinned}-${last.at}-${last.id}` : null,
        ...(auth.isAdmin(viewer?.account) && { drafts: articles.countDrafts() }),
      };
    });

    api.get('/library/:id', async (request) => {
      const { id, status } = requireArticle(services, request);
      const viewer = auth.findSignedIn(request)?.account;
      if (auth.isAdmin(viewer)) return loadFullArticle(services, id);
      if (status !== 'published') throw createNotFoundError();
      await countedReaders.get(`${id} ${viewer?.id ?? getClientNetwork(request.ip)}`, async () =>
        articles.countView(id),
      );
      return loadFullArticle(services, id);
    });
  };
}
