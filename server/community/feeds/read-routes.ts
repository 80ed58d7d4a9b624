/** The HTTP routes to read posts and replies, also without an account. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import type { NewsArticle } from '../../../src/community/rules/records';
import { createQueryValidationOptions } from '../../requests/kit/query';
import type { CommunityServices } from '../services';
import { toFeedItem } from './feed-items';
import { PostsCursor, loadPostsPage, RepliesCursor, loadRepliesPage } from './feed-pages';
import { requireFeedKind, getRawFeedRecordParams, POST_ROUTE, requirePostOrReply } from './record-params';

const SearchTermsField = Type.Optional(Type.String({ maxLength: 400 }));

export function feedReadRoutes(services: CommunityServices): FastifyPluginAsyncTypebox {
  const findViewer = (request: FastifyRequest) => services.auth.findSignedIn(request)?.account;
  const findPost = (request: FastifyRequest) => requirePostOrReply(services.records, getRawFeedRecordParams(request));
  return async (api) => {
    api.get(
      '/voice/:feed',
      createQueryValidationOptions({ cursor: PostsCursor, about: SearchTermsField, filter: SearchTermsField }),
      async (request) => {
        const { cursor, about, filter } = request.query;
        const postFilter = {
          feed: requireFeedKind(getRawFeedRecordParams(request)),
          cursor,
          about,
          important: filter === 'important',
        };
        return loadPostsPage(services, postFilter, findViewer(request));
      },
    );

    api.get(POST_ROUTE, async (request) => toFeedItem(services, findPost(request), findViewer(request)));

    api.get(`${POST_ROUTE}/comments`, createQueryValidationOptions({ cursor: RepliesCursor }), async (request) =>
      loadRepliesPage(services, findPost(request).id, request.query.cursor, findViewer(request)),
    );

    // News are written by the admins, so the article is the post's own text. Nothing is loaded from the outlet's page.
    api.get(`${POST_ROUTE}/article`, async (request): Promise<NewsArticle> => {
      const { title, text = '', sources } = toFeedItem(services, findPost(request), undefined);
      const paragraphs = text.split(/\n\s*\n/).map((paragraph) => paragraph.trim());
      return { title, source: sources?.[0], sources, paragraphs, full: true };
    });
  };
}
