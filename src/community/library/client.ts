/**
 * The requests for the library's articles. Published articles can be read without an account. Only admins may read
 * drafts and write articles.
 */
import { requestWithSession, requestAppServer, appendQuery } from '../../account/client/requests';
import { getRequestErrorCode, createInvalidResponseError } from '../../account/server-error';
import { isRecord, arrayOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { parseRecords } from '../kit/parse-records';
import type { FittedPicture } from '../people/jpeg';
import type { ArticleFields, LibraryArticle, LibraryAttachment, LibraryCard, LibraryPage } from '../rules/articles';
import { removeCachedArticle, cacheArticle, cacheArticleList } from './offline-cache';

const READ_OPTIONS = { timeout: 15_000 };

export interface ArticleListOptions {
  tag?: string | null;
  drafts?: boolean;
  cursor?: string | null;
}

export type TaskAction = 'update' | 'delete';

export function getArticleApiPath(articleId: string): string {
  return `/library/${encodeURIComponent(articleId)}`;
}

/** Fetches one page of the list of articles. The first page of the unfiltered list is also cached for offline use. */
export async function fetchArticles({ tag, drafts, cursor }: ArticleListOptions = {}): Promise<LibraryPage> {
  const path = appendQuery('/library', { tag, drafts: drafts ? 1 : null, cursor });
  const response = await requestAppServer<LibraryPage>('GET', path, null, READ_OPTIONS);
  if (!isRecord(response)) throw createInvalidResponseError();
  const page = {
    ...response,
    items: parseRecords<LibraryCard>(response.items),
    tags: arrayOrEmpty(response.tags).map(stringOrEmpty),
  };
  if (!tag && !drafts && !cursor) cacheArticleList(page);
  return page;
}

/** Returns the record in a response, or throws if the response contains none. */
export function parseResponseRecord<Row extends { id: string }>(response: unknown): Row {
  const [record] = parseRecords<Row>([response]);
  if (!record) throw createInvalidResponseError();
  return record;
}

/**
 * Fetches an article, and caches it if it is published. An article that was deleted or is no longer published is
 * removed from the cache.
 */
export async function fetchArticle(id: string): Promise<LibraryArticle> {
  const response = await requestAppServer('GET', getArticleApiPath(id), null, READ_OPTIONS).catch((error: unknown) => {
    if (getRequestErrorCode(error) === 'not_found') removeCachedArticle(id);
    throw error;
  });
  const article = parseResponseRecord<LibraryArticle>(response);
  if (article.status === 'published') cacheArticle(article);
  else removeCachedArticle(id);
  return article;
}

/**
 * Changes the given fields of an article, or creates an article if there is no id. `baseRev` is the revision on which
 * the changes are based.
 */
export async function saveArticle(
  id: string | null | undefined,
  fields: Partial<ArticleFields> & { baseRev?: string | undefined },
): Promise<LibraryArticle> {
  return parseResponseRecord(
    await requestWithSession('POST', id ? getArticleApiPath(id) : '/library', fields, { timeout: 30_000 }),
  );
}

/** Deletes an article. Succeeds, too, if the server no longer has the article. */
export async function deleteArticle(id: string): Promise<void> {
  await requestWithSession('POST', `${getArticleApiPath(id)}/delete`, {}).catch((error: unknown) => {
    // The error `not_found` means that the article is already deleted: the response to an earlier request may have been
    // lost. This counts as success.
    if (getRequestErrorCode(error) !== 'not_found') throw error;
  });
  removeCachedArticle(id);
}

/**
 * Asks the team to update or delete an article. In the result, `again` means that the note was added to an existing
 * task.
 */
export function askTeamToChangeArticle(id: string, action: TaskAction, note?: string): Promise<{ again?: boolean }> {
  return requestWithSession('POST', `${getArticleApiPath(id)}/task`, { action, note: note ?? '' });
}

/** Uploads a picture and attaches it to the article with this id. */
export async function uploadArticlePicture(id: string, image: FittedPicture): Promise<LibraryAttachment> {
  return parseResponseRecord(
    await requestWithSession('POST', `${getArticleApiPath(id)}/media`, { image }, { timeout: 90_000 }),
  );
}
