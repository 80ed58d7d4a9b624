/** Caches articles on the device, so that they can be read offline. */
import { loadAux, saveAux } from '../../foundation/storage/aux-records';
import { recordOrEmpty } from '../../foundation/type-guards';
import { parseRecords } from '../kit/parse-records';
import type { LibraryArticle, LibraryCard, LibraryPage } from '../rules/articles';

const FILE = 'qz-lib';
const MOST_ARTICLES = 30;

export interface CachedArticleList {
  items: LibraryCard[];
  tags: string[];
  /** When the list was cached, in milliseconds. */
  at: number;
}

interface Copy {
  list: CachedArticleList | null;
  /** The article that was cached first comes first. */
  articles: Map<string, LibraryArticle>;
}

interface Stored {
  list?: CachedArticleList | null;
  items?: Record<string, LibraryArticle>;
  /** The ids of `items` in their order, because an object sorts keys that look like numbers. */
  order?: string[];
}

function read(): Copy {
  const { list, items, order } = loadAux<Stored>(FILE) ?? {};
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

function change(edit: (cache: Copy) => unknown): void {
  const cache = read();
  edit(cache);
  const { list, articles } = cache;
  saveAux(FILE, { list, items: Object.fromEntries(articles), order: [...articles.keys()] } satisfies Stored);
}

export function getCachedList(): CachedArticleList | null {
  return read().list;
}

export function getCachedArticle(id: string): LibraryArticle | null {
  return read().articles.get(id) ?? null;
}

export function getCachedArticles(): LibraryArticle[] {
  return [...read().articles.values()];
}

export function cacheList({ items = [], tags = [] }: LibraryPage): void {
  change((cache) => (cache.list = { items, tags, at: Date.now() }));
}

export function cacheArticle(article: LibraryArticle): void {
  change(({ articles }) => {
    articles.set(article.id, article);
    const [earliest = ''] = articles.keys();
    if (articles.size > MOST_ARTICLES) articles.delete(earliest);
  });
}

export function removeCachedArticle(id: string): void {
  change(({ articles }) => articles.delete(id));
}
