/**
 * Creates the services that the library's routes share, and converts stored articles into the form that the app
 * receives.
 */
import { createHash } from 'node:crypto';
import type { ArticleFields, LibraryArticle, LibraryAttachment, LibraryCard } from '../../src/community/rules/articles';
import type { AccountServices } from '../accounts/services';
import { MediaStore, getMediaUrlPath, type StoredFile } from '../media/media-store';
import { createNotFoundError } from '../requests/kit/http-error';
import { type Article, ArticleStore, type ArticleSummary } from './article-store';
import { ArticleTaskStore } from './article-task-store';

export function createLibraryServices(services: AccountServices) {
  return {
    ...services,
    articles: new ArticleStore(services),
    files: new MediaStore(services),
    tasks: new ArticleTaskStore(services),
  };
}

export type LibraryServices = ReturnType<typeof createLibraryServices>;

/** Returns the article whose id is in the request's URL, even if it is a draft. Throws if there is none. */
export function requireArticle({ articles }: LibraryServices, { params }: { params: unknown }): Article {
  const article = articles.findById((params as { id: string }).id);
  if (!article) throw createNotFoundError();
  return article;
}

export function toLibraryCard({ nick, tags, pinned, at, ...rest }: ArticleSummary): LibraryCard {
  const author = nick ? { nick } : {};
  return { ...rest, author, tags: JSON.parse(tags), pinned: pinned > 0, at: new Date(at).toISOString() };
}

export function toLibraryAttachment(file: StoredFile): LibraryAttachment {
  const { id, w, h, size } = file;
  return { id, url: getMediaUrlPath(file), ...(w && h ? { w, h } : { kind: 'video', size }) };
}

/**
 * Returns a hash of the article's content. An editor sends it back when saving, so that the changes of somebody else
 * aren't overwritten.
 */
export function computeArticleRevision({ title, summary, body, tags, cover, status, pinned }: ArticleFields): string {
  const text = JSON.stringify([title, summary, body, tags, cover, status, pinned]);
  return createHash('sha256').update(text).digest('base64url').slice(0, 16);
}

export function loadFullArticle(services: LibraryServices, id: string): LibraryArticle {
  const article = requireArticle(services, { params: { id } });
  const fullArticle = { ...toLibraryCard(article), body: article.body };
  return {
    ...fullArticle,
    rev: computeArticleRevision(fullArticle),
    images: services.files.listByOwner({ article: id }).map(toLibraryAttachment),
  };
}
