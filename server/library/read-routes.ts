/**
 * Paths to read the library. Drafts are only returned to admins who request them, because devices store the usual list.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { LibraryPage } from '../../src/community/rules/articles';
import { DAY } from '../../src/foundation/time/durations';
import { clientAddressOf } from '../requests/kit/client-info';
import { withQuerySchema } from '../requests/kit/query';
import { AsyncCache } from '../async-cache';
import { notFoundError } from '../requests/kit/http-error';
import type { ArticleCursor } from './article-store';
import { requireArticle, toLibraryCard, type LibraryServices, loadFullArticle } from './services';

const PAGE = 20;

const LIST = withQuerySchema({
  tag: Type.Optional(Type.String()),
  drafts: Type.Optional(Type.String()),
  cursor: Type.Optional(Type.String({ pattern: '^[01]-\\d{1,15}-\\w+$' })),
});

function markOf(cursor: string): ArticleCursor {
  const [pinned, at, id = ''] = cursor.split('-');
  return { pinned: Number(pinned), at: Number(at), id };
}

export function libraryReadRoutes(services: LibraryServices): FastifyPluginAsyncTypebox {
  const { people: auth, articles } = services;
  /** The readers of the last day, because each is counted once a day. */
  const countedReaders = new AsyncCache<void>(DAY, 50_000);
  return async (api) => {
    api.get('/library', LIST, async (request): Promise<LibraryPage> => {
      const { tag = null, cursor } = request.query;
      const status = request.query.drafts === '1' ? 'draft' : 'published';
      const viewer = status === 'draft' ? auth.admin(request) : auth.findSignedIn(request);
      const found = articles.list(status, tag, cursor ? markOf(cursor) : null, PAGE + 1);
      const last = found.length > PAGE ? found[PAGE - 1] : undefined;
      return {
        items: found.slice(0, PAGE).map(toLibraryCard),
        tags: articles.tags(),
        next: last ? `${last.pinned}-${last.at}-${last.id}` : null,
        ...(auth.isAdmin(viewer?.account) && { drafts: articles.drafts() }),
      };
    });

    api.get('/library/:id', async (request) => {
      const { id, status } = requireArticle(services, request);
      const viewer = auth.findSignedIn(request)?.account;
      if (auth.isAdmin(viewer)) return loadFullArticle(services, id);
      if (status !== 'published') throw notFoundError();
      await countedReaders.get(`${id} ${viewer?.id ?? clientAddressOf(request.ip)}`, async () =>
        articles.countView(id),
      );
      return loadFullArticle(services, id);
    });
  };
}
