/** The library's paths on the server. Anybody reads; the server lets only admins write. */
import { authed, request, withQuery } from '../../account/client/requests';
import { codeOf, invalidResponse } from '../../account/failure';
import { isRecord, listOr, textOr } from '../../foundation/untrusted';
import { rowsOf } from '../kit/rows';
import type { FittedPicture } from '../people/jpeg';
import type { ArticleFields, LibraryArticle, LibraryAttachment, LibraryCard, LibraryPage } from '../rules/articles';
import { forgetArticle, cacheArticle, cacheList } from './offline-cache';

const READING = { timeout: 15_000 };

export interface ListOptions {
  tag?: string | null;
  drafts?: boolean;
  cursor?: string | null;
}

export type TaskAction = 'update' | 'delete';

export function pathOf(id: string): string {
  return `/library/${encodeURIComponent(id)}`;
}

export async function list({ tag, drafts, cursor }: ListOptions = {}): Promise<LibraryPage> {
  const path = withQuery('/library', { tag, drafts: drafts ? 1 : null, cursor });
  const answer = await request<LibraryPage>('GET', path, null, READING);
  if (!isRecord(answer)) throw invalidResponse();
  const page = { ...answer, items: rowsOf<LibraryCard>(answer.items), tags: listOr(answer.tags).map(textOr) };
  if (!tag && !drafts && !cursor) cacheList(page);
  return page;
}

/** Nothing may be built on an answer that lacks its record. */
export function recordIn<Row extends { id: string }>(answer: unknown): Row {
  const [record] = rowsOf<Row>([answer]);
  if (!record) throw invalidResponse();
  return record;
}

/** What was deleted or taken back can't be read without a connection either. */
export async function get(id: string): Promise<LibraryArticle> {
  const answer = await request('GET', pathOf(id), null, READING).catch((error: unknown) => {
    if (codeOf(error) === 'not_found') forgetArticle(id);
    throw error;
  });
  const article = recordIn<LibraryArticle>(answer);
  if (article.status === 'published') cacheArticle(article);
  else forgetArticle(id);
  return article;
}

/** Without an id it makes a new article; else only the given fields change, and only upon `baseRev`. */
export async function save(
  id: string | null | undefined,
  fields: Partial<ArticleFields> & { baseRev?: string | undefined },
): Promise<LibraryArticle> {
  return recordIn(await authed('POST', id ? pathOf(id) : '/library', fields, { timeout: 30_000 }));
}

export async function remove(id: string): Promise<void> {
  await authed('POST', `${pathOf(id)}/delete`, {}).catch((error: unknown) => {
    // The answer to an earlier try may have been lost.
    if (codeOf(error) !== 'not_found') throw error;
  });
  forgetArticle(id);
}

/** `again`: the note went into a task that was open already. */
export function task(id: string, action: TaskAction, note?: string): Promise<{ again?: boolean }> {
  return authed('POST', `${pathOf(id)}/task`, { action, note: note ?? '' });
}

export async function picture(id: string, image: FittedPicture): Promise<LibraryAttachment> {
  return recordIn(await authed('POST', `${pathOf(id)}/media`, { image }, { timeout: 90_000 }));
}
