/** What the device keeps of the library, so that it opens without a connection. */
import { loadAux, saveAux } from '../../foundation/storage/aux-records';
import { recordOr } from '../../foundation/untrusted';
import { rowsOf } from '../kit/rows';
import type { LibraryArticle, LibraryCard, LibraryPage } from '../rules/articles';

const FILE = 'qz-lib';
const MOST_ARTICLES = 30;

export interface KeptList {
  items: LibraryCard[];
  tags: string[];
  /** When it was kept. */
  at: number;
}

interface Copy {
  list: KeptList | null;
  /** The one kept earliest comes first. */
  articles: Map<string, LibraryArticle>;
}

interface Stored {
  list?: KeptList | null;
  items?: Record<string, LibraryArticle>;
  /** The ids of `items`: a record puts keys that look like numbers in an order of its own. */
  order?: string[];
}

function read(): Copy {
  const { list, items, order } = loadAux<Stored>(FILE) ?? {};
  const place = ({ id }: LibraryArticle): number => (Array.isArray(order) ? order.indexOf(id) : 0);
  const articles = rowsOf<LibraryArticle>(Object.values(recordOr(items)));
  return {
    list: list && Array.isArray(list.items) && Array.isArray(list.tags) ? { ...list, items: rowsOf(list.items) } : null,
    articles: new Map(articles.toSorted((a, b) => place(a) - place(b)).map((article) => [article.id, article])),
  };
}

function change(edit: (copy: Copy) => unknown): void {
  const copy = read();
  edit(copy);
  const { list, articles } = copy;
  saveAux(FILE, { list, items: Object.fromEntries(articles), order: [...articles.keys()] } satisfies Stored);
}

export function cachedList(): KeptList | null {
  return read().list;
}

export function cachedArticle(id: string): LibraryArticle | null {
  return read().articles.get(id) ?? null;
}

export function cachedArticles(): LibraryArticle[] {
  return [...read().articles.values()];
}

export function cacheList({ items = [], tags = [] }: LibraryPage): void {
  change((copy) => (copy.list = { items, tags, at: Date.now() }));
}

export function cacheArticle(article: LibraryArticle): void {
  change(({ articles }) => {
    articles.set(article.id, article);
    const [earliest = ''] = articles.keys();
    if (articles.size > MOST_ARTICLES) articles.delete(earliest);
  });
}

export function forgetArticle(id: string): void {
  change(({ articles }) => articles.delete(id));
}
