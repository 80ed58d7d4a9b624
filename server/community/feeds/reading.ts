/** Feeds and threads, for anybody. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import type { NewsArticle } from '../../../src/community/rules/records';
import { withQuerySchema } from '../../requests/kit/query';
import type { CommunityServices } from '../services';
import { itemOf } from './answers';
import { PostsCursor, postsPage, RepliesCursor, repliesPage } from './pages';
import { feedAt, placeOf, POST_ROUTE, recordAt } from './places';

const Words = Type.Optional(Type.String({ maxLength: 400 }));

export function feedReadRoutes(desk: CommunityServices): FastifyPluginAsyncTypebox {
  const viewer = (request: FastifyRequest) => desk.people.visitor(request)?.account;
  const post = (request: FastifyRequest) => recordAt(desk.records, placeOf(request));
  return async (api) => {
    api.get('/voice/:feed', withQuerySchema({ cursor: PostsCursor, about: Words, filter: Words }), async (request) => {
      const { cursor, about, filter } = request.query;
      const selection = { feed: feedAt(placeOf(request)), cursor, about, important: filter === 'important' };
      return postsPage(desk, selection, viewer(request));
    });

    api.get(POST_ROUTE, async (request) => itemOf(desk, post(request), viewer(request)));

    api.get(`${POST_ROUTE}/comments`, withQuerySchema({ cursor: RepliesCursor }), async (request) =>
      repliesPage(desk, post(request).id, request.query.cursor, viewer(request)),
    );

    // News are the admins' own: the article is the item's text, and no outlet's page is opened.
    api.get(`${POST_ROUTE}/article`, async (request): Promise<NewsArticle> => {
      const { title, text = '', sources } = itemOf(desk, post(request), undefined);
      const paragraphs = text.split(/\n\s*\n/).map((paragraph) => paragraph.trim());
      return { title, source: sources?.[0], sources, paragraphs, full: true };
    });
  };
}
