/** The library's paths on the server. Anybody reads; the server lets only admins write. */
import { authed, request, withQuery } from '../../account/client/requests';
import { getRequestErrorCode, createInvalidResponseError } from '../../account/server-error';
import { isRecord, arrayOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { parseRecords } from '../kit/parse-records';
import type { FittedPicture } from '../people/jpeg';
import type { ArticleFields, LibraryArticle, LibraryAttachment, LibraryCard, LibraryPage } from '../rules/articles';
import { removeCachedArticle, cacheArticle, cacheList } from './offline-cache';

const READING = { timeout: 15_000 };

export interface ArticleListOptions {
  tag?: string | null;
  drafts?: boolean;
  cursor?: string | null;
}

export type TaskAction = 'update' | 'delete';

export function getArticlePath(id: string): string {
  return `/library/${encodeURIComponent(id)}`;
}

export async function list({ tag, drafts, cursor }: ArticleListOptions = {}): Promise<LibraryPage> {
  const path = withQuery('/library', { tag, drafts: drafts ? 1 : null, cursor });
  const answer = await request<LibraryPage>('GET', path, null, READING);
  if (!isRecord(answer)) throw createInvalidResponseError();
  const page = {
    ...answer,
    items: parseRecords<LibraryCard>(answer.items),
    tags: arrayOrEmpty(answer.tags).map(stringOrEmpty),
  };
  if (!tag && !drafts && !cursor) cacheList(page);
  return page;
}

/** Nothing may be built on an answer that lacks its record. */
export function requireAnsweredRecord<Row extends { id: string }>(answer: unknown): Row {
  const [record] = parseRecords<Row>([answer]);
  if (!record) throw createInvalidResponseError();
  return record;
}

/** What was deleted or taken back can't be read without a connection either. */
export async function get(id: string): Promise<LibraryArticle> {
  const answer = await request('GET', getArticlePath(id), null, READING).catch((error: unknown) => {
    if (getRequestErrorCode(error) === 'not_found') removeCachedArticle(id);
    throw error;
  });
  const article = requireAnsweredRecord<LibraryArticle>(answer);
  if (article.status === 'published') cacheArticle(article);
  else removeCachedArticle(id);
  return article;
}

/** Without an id it makes a new article; else only the given fields change, and only upon `baseRev`. */
export async function save(
  id: string | null | undefined,
  fields: Partial<ArticleFields> & { baseRev?: string | undefined },
): Promise<LibraryArticle> {
  return requireAnsweredRecord(await authed('POST', id ? getArticlePath(id) : '/library', fields, { timeout: 30_000 }));
}

export async function remove(id: string): Promise<void> {
  await authed('POST', `${getArticlePath(id)}/delete`, {}).catch((error: unknown) => {
    // The answer to an earlier try may have been lost.
    if (getRequestErrorCode(error) !== 'not_found') throw error;
  });
  removeCachedArticle(id);
}

/** `again`: the note went into a task that was open already. */
export function task(id: string, action: TaskAction, note?: string): Promise<{ again?: boolean }> {
  return authed('POST', `${getArticlePath(id)}/task`, { action, note: note ?? '' });
}

export async function picture(id: string, image: FittedPicture): Promise<LibraryAttachment> {
  return requireAnsweredRecord(await authed('POST', `${getArticlePath(id)}/media`, { image }, { timeout: 90_000 }));
}
