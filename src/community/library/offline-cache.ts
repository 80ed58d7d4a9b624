/**
 * Caches the first page of the library's list and up to `MAX_ARTICLES` articles that the user has opened, so that they
 * can be read offline.
 */
import { loadRecord, saveRecord } from '../../foundation/storage/aux-records';
import { recordOrEmpty } from '../../foundation/type-guards';
import { parseRecords } from '../kit/parse-records';
import type { LibraryArticle, LibraryCard, LibraryPage } from '../rules/articles';

const RECORD_NAME = 'qz-lib';
const MAX_ARTICLES = 30;

export interface CachedArticleList {
  items: LibraryCard[];
  tags: string[];
  /** When the list was cached, in milliseconds. */
  at: number;
}

interface LibraryCache {
  list: CachedArticleList | null;
  /**
   * The cached articles by their ids. The article that was cached first comes first, and is removed first when the
   * cache is full.
   */
  articles: Map<string, LibraryArticle>;
}

interface StoredLibrary {
  list?: CachedArticleList | null;
  items?: Record<string, LibraryArticle>;
  /**
   * The ids of `items` in the order in which the articles were cached. This order doesn't depend on that of the
   * object's keys.
   */
  order?: string[];
}

function readCache(): LibraryCache {
  const { list, items, order } = loadRecord<StoredLibrary>(RECORD_NAME) ?? {};
  const getPosition = ({ id }: LibraryArticle): number => (Array.isArray(order) ? order.indexOf(id) : 0);
  const articles = parseRecords<LibraryArticle>(Object.values(recordOrEmpty(items)));
  return {
    list:
      list && Array.isArray(list.items) && Array.isArray(list.tags)
        ? { ...list, items: parseRecords(list.items) }
        : null,
    articles: new Map(
      articles.toSorted((a, b) => getPosition(a) - getPosition(b)).map((article) => [article.id, article]),
    ),
  };
}

function updateCache(edit: (cache: LibraryCache) => unknown): void {
  const cache = readCache();
  edit(cache);
  const { list, articles } = cache;
  saveRecord(RECORD_NAME, {
    list,
    items: Object.fromEntries(articles),
    order: [...articles.keys()],
  } satisfies StoredLibrary);
}

export function getCachedArticleList(): CachedArticleList | null {
  return readCache().list;
}

export function getCachedArticle(id: string): LibraryArticle | null {
  return readCache().articles.get(id) ?? null;
}

export function getCachedArticles(): LibraryArticle[] {
  return [...readCache().articles.values()];
}

export function cacheArticleList({ items = [], tags = [] }: LibraryPage): void {
  updateCache((cache) => (cache.list = { items, tags, at: Date.now() }));
}

export function cacheArticle(article: LibraryArticle): void {
  updateCache(({ articles }) => {
    articles.set(article.id, article);
    const [earliest = ''] = articles.keys();
    if (articles.size > MAX_ARTICLES) articles.delete(earliest);
  });
}

export function removeCachedArticle(id: string): void {
  updateCache(({ articles }) => articles.delete(id));
}
