/** The HTTP routes to create, change and delete articles, and to create tasks about them for the team. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { ArticleFields } from '../../src/community/rules/articles';
import { MAX_LENGTH } from '../../src/community/rules/limits';
import { OptionalOrNull, createBodyValidationOptions } from '../requests/kit/body';
import { createFingerprint } from '../requests/kit/fingerprint';
import { toSingleLine, parseUserText } from '../requests/kit/user-text';
import { HttpError } from '../requests/kit/http-error';
import { requireArticle, computeArticleRevision, type LibraryServices, loadFullArticle } from './services';

const MAX_ARTICLE_BYTES = 1024 * 1024;
const COVER_PATTERN = `^(/v1/media/[\\w-]{1,64}|https://[^\\s"'<>]{8,600})$`;

const ARTICLE_OPTIONS = {
  ...createBodyValidationOptions({
    title: Type.Optional(Type.String()),
    summary: Type.Optional(Type.String()),
    body: Type.Optional(Type.String()),
    tags: Type.Optional(Type.Array(Type.String({ maxLength: 200 }), { maxItems: 50 })),
    cover: OptionalOrNull(Type.String({ pattern: COVER_PATTERN })),
    status: Type.Optional(Type.Enum(['draft', 'published'])),
    pinned: Type.Optional(Type.Boolean()),
    baseRev: Type.Optional(Type.String({ maxLength: 64 })),
  }),
  bodyLimit: MAX_ARTICLE_BYTES,
};
const TASK_BODY = createBodyValidationOptions({
  action: Type.Enum(['update', 'delete']),
  note: OptionalOrNull(Type.String()),
});

const EMPTY_ARTICLE: ArticleFields = {
  title: '',
  summary: '',
  body: '',
  tags: [],
  cover: null,
  status: 'draft',
  pinned: false,
};

/**
 * Checks and cleans the fields of an article. The body stays exactly as typed, because the editor replaces its text by
 * the response while the user may be typing.
 */
function validateArticle({ title, summary, body, tags, cover, status, pinned }: ArticleFields): ArticleFields {
  parseUserText(body, 1, MAX_ARTICLE_BYTES);
  return {
    title: parseUserText(title, 1, MAX_LENGTH.articleTitle, 'title'),
    summary: parseUserText(summary, 0, MAX_LENGTH.summary),
    tags: [...new Set(tags.map((tag) => toSingleLine(tag).replace(/^#/, '')).filter(Boolean))],
    body,
    cover,
    status,
    pinned,
  };
}

export function articleEditRoutes(services: LibraryServices): FastifyPluginAsyncTypebox {
  const { auth, articles, files, tasks, mailer } = services;
  return async (api) => {
    api.post('/library', ARTICLE_OPTIONS, async (request) => {
      const author = auth.requireAdmin(request).account.id;
      const fields = validateArticle({ ...EMPTY_ARTICLE, ...request.body });
      const fingerprint = createFingerprint(author, fields);
      return loadFullArticle(
        services,
        articles.findByFingerprint(fingerprint) ?? articles.add(author, fields, fingerprint),
      );
    });

    api.post('/library/:id', ARTICLE_OPTIONS, async (request) => {
      const { id } = requireArticle(services, request);
      const current = loadFullArticle(services, id);
      const { baseRev, ...changed } = request.body;
      const next = validateArticle({ ...current, ...changed });
      // The article is already saved like this. The device has repeated a request whose response was lost.
      if (computeArticleRevision(next) === current.rev) return current;
      if (baseRev !== undefined && baseRev !== current.rev)
        throw new HttpError(409, 'conflict', 'Somebody else has saved the article meanwhile');
      articles.update(id, next);
      return loadFullArticle(services, id);
    });

    api.post('/library/:id/delete', async (request) => {
      const { id } = requireArticle(services, request);
      await files.deleteContents({ article: id });
      articles.remove(id);
      return {};
    });

    api.post('/library/:id/task', TASK_BODY, async (request) => {
      const { id } = requireArticle(services, request);
      const { action } = request.body;
      const note = parseUserText(request.body.note, Number(action === 'update'), MAX_LENGTH.taskNote);
      const { again, repeated } = tasks.add(id, action, note);
      if (!repeated) {
        const text = `${tasks.formatTask(id)}\n\nnpm run admin close ${id}`;
        void mailer.sendToAdmins({ subject: 'Jovimar: a task in the library', text });
      }
      return { again };
    });
  };
}
