/** What the library's paths share. */
import { createHash } from 'node:crypto';
import type { ArticleFields, LibraryArticle, LibraryAttachment, LibraryCard } from '../../src/community/rules/articles';
import type { AccountServices } from '../accounts/services';
import { Files, mediaPath, type StoredFile } from '../media/files';
import { notFoundError } from '../requests/kit/refusal';
import { type Article, Articles, type Listed } from './articles';
import { Tasks } from './tasks';

export function createLibraryServices(office: AccountServices) {
  return { ...office, articles: new Articles(office), files: new Files(office), tasks: new Tasks(office) };
}

export type LibraryServices = ReturnType<typeof createLibraryServices>;

/** The article that a path names, be it a draft. */
export function articleAt({ articles }: LibraryServices, { params }: { params: unknown }): Article {
  const article = articles.byId((params as { id: string }).id);
  if (!article) throw notFoundError();
  return article;
}

export function cardOf({ nick, tags, pinned, at, ...rest }: Listed): LibraryCard {
  const author = nick ? { nick } : {};
  return { ...rest, author, tags: JSON.parse(tags), pinned: pinned > 0, at: new Date(at).toISOString() };
}

export function attachmentOf(file: StoredFile): LibraryAttachment {
  const { id, w, h, size } = file;
  return { id, url: mediaPath(file), ...(w && h ? { w, h } : { kind: 'video', size }) };
}

/** Other words, another version. */
export function revOf({ title, summary, body, tags, cover, status, pinned }: ArticleFields): string {
  const text = JSON.stringify([title, summary, body, tags, cover, status, pinned]);
  return createHash('sha256').update(text).digest('base64url').slice(0, 16);
}

export function wholeArticle(shelf: LibraryServices, id: string): LibraryArticle {
  const article = articleAt(shelf, { params: { id } });
  const whole = { ...cardOf(article), body: article.body };
  return { ...whole, rev: revOf(whole), images: shelf.files.of({ article: id }).map(attachmentOf) };
}
