/** Creates the sections of the search results for a query and a category. */
import { T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { getCoinOfPair, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { CoinSearchQuery } from '../../market/exchanges/find-coins';
import { CURRENCY_PAIRS, STABLECOIN_INSTRUMENTS } from '../../market/rates/instruments';
import type { TradingViewSearchResult } from '../../market/shares/search';
import type { InstrumentInfo } from '../tabs/instrument-info';
import { compareByCharacterCode, type InstrumentGroup } from '../tabs/assets-and-quotes';
import {
  getCommodityOfToken,
  type InstrumentType,
  getInstrumentType,
  getTypeFromTradingView,
} from './instrument-types';
import {
  createCoinResult,
  type SearchResult,
  createSuggestedInstrumentResult,
  createPairResult,
  createStablecoinResult,
  createTetherResult,
  createTradingViewResult,
} from './search-results';
import type { ExchangePair } from './exchange-pairs';
import { POPULAR_INSTRUMENTS } from './popular-instruments';

export type SearchCategory = InstrumentType | 'all';

export interface SearchState {
  text: string;
  category: SearchCategory;
  /** Whether the search was opened to add a favourite. Only then are coins from TradingView offered. */
  favorites: boolean;
  assetsAndQuotes: readonly InstrumentGroup[];
  /** The trading pairs of the exchanges; null while they are loading. */
  pairs: readonly ExchangePair[] | null;
  tv: readonly TradingViewSearchResult[] | 'busy' | { failure: string };
}

export interface SearchSection {
  title?: string;
  rows: SearchResult[];
  /** A text below the section's rows, for example why there are none. */
  note?: string;
}

const MAX_RESULTS = { coins: 600, tokens: 300, matches: 20, tv: 15 };
const TOP_COMMODITIES = ['Золото', 'Серебро', 'Нефть WTI', 'Нефть Brent', 'Природный газ'];

const createNoteSection = (text: string, title?: string): SearchSection => ({ title, rows: [], note: text });
const isInCategory = (kind: string, category: SearchCategory): boolean => category === 'all' || kind === category;
const compareBases = (a: ExchangePair, b: ExchangePair): number => compareByCharacterCode(a.base, b.base);

/**
 * Returns a text by which commodity tokens are sorted. For the most popular commodities it is a digit, and digits come
 * before letters.
 */
function getCommoditySortKey({ base }: ExchangePair): string {
  const phrase = getCommodityOfToken(base)?.[0] ?? '';
  return TOP_COMMODITIES.includes(phrase) ? String(TOP_COMMODITIES.indexOf(phrase)) : phrase;
}

function compareCommodities(a: ExchangePair, b: ExchangePair): number {
  return compareByCharacterCode(getCommoditySortKey(a), getCommoditySortKey(b)) || compareBases(a, b);
}

/** Explains why there are no pairs of exchanges: they are still loading, or no exchange has responded. */
function describeMissingPairs(pairs: SearchState['pairs']): string {
  return pairs ? T('Биржи сейчас не дали список токенов') : T('Загрузка…');
}

/** Creates a section with pairs. If there are more than `maxCount`, a note says how to find the others. */
function createPairSection(title: string, pairs: readonly ExchangePair[], maxCount: number): SearchSection {
  return {
    title,
    rows: pairs.slice(0, maxCount).map(createPairResult),
    note: pairs.length > maxCount ? T('Введите тикер, чтобы найти остальные') : undefined,
  };
}

function createOtherCoinsSection(pairs: SearchState['pairs']): SearchSection {
  if (!pairs?.length) return createNoteSection(describeMissingPairs(pairs));
  const popular = new Set(POPULAR_INSTRUMENTS.crypto.map(([, ticker]) => ticker));
  const coins = pairs.filter(({ kind, base }) => kind === 'crypto' && !popular.has(base)).toSorted(compareBases);
  return createPairSection(`${T('Все пары бирж')} · ${coins.length}`, coins, MAX_RESULTS.coins);
}

function createTokenSections(pairs: SearchState['pairs'], tokenType: 'stock' | 'commodity'): SearchSection[] {
  const isShares = tokenType === 'stock';
  const found = (pairs ?? [])
    .filter(({ kind }) => kind === tokenType)
    .toSorted(isShares ? compareBases : compareCommodities);
  if (found.length === 0) {
    return [createNoteSection(describeMissingPairs(pairs), isShares ? T('Токены акций') : T('Товарные токены'))];
  }
  const title = isShares ? T('Токены акций на биржах') : T('Токены на биржах');
  return [createPairSection(title, found, MAX_RESULTS.tokens)];
}

function createSuggestions({ category, pairs }: SearchState): SearchSection[] {
  switch (category) {
    case 'all':
      return [];
    case 'crypto':
      return [
        { title: T('Популярные'), rows: POPULAR_INSTRUMENTS.crypto.map(createCoinResult) },
        createOtherCoinsSection(pairs),
      ];
    case 'currency':
      return [
        {
          title: T('Стейблкоины'),
          rows: [createTetherResult(), ...STABLECOIN_INSTRUMENTS.map(createStablecoinResult)],
        },
        {
          title: T('Валютные пары'),
          rows: CURRENCY_PAIRS.map((pair) => createSuggestedInstrumentResult(pair, 'currency')),
        },
      ];
    case 'index':
    case 'futures':
      return [
        {
          title: T('Популярные'),
          rows: POPULAR_INSTRUMENTS[category].map((listed) => createSuggestedInstrumentResult(listed, category)),
        },
      ];
    default:
      return createTokenSections(pairs, category);
  }
}

/**
 * Searches the pairs of the exchanges. Leaves out `shownPairs`, which the results already list as the portfolio's
 * assets.
 */
function searchExchangePairs(
  { category, pairs, text }: SearchState,
  query: string,
  shownPairs: ReadonlySet<string>,
): SearchSection {
  const title = T('Криптобиржи');
  if (!pairs?.length) {
    if (category === 'index' || category === 'futures') return { rows: [] };
    return createNoteSection(describeMissingPairs(pairs), title);
  }
  const coins = new CoinSearchQuery(text);
  const matches = ({ base, searchText: sought }: ExchangePair): boolean =>
    coins.matchesTicker(base) || sought.name.startsWith(query) || sought.sub.includes(query);
  const found = pairs.filter((pair) => isInCategory(pair.kind, category) && matches(pair) && !shownPairs.has(pair.sym));
  const first = found.toSorted(coins.compareByRelevance).slice(0, MAX_RESULTS.matches);
  return { title, rows: first.map(createPairResult) };
}

function searchTether({ category }: SearchState, query: string): SearchSection {
  const tetherResult = createTetherResult();
  const found =
    isInCategory('currency', category) &&
    normalizeForSearch(`${tetherResult.title} ${tetherResult.sub}`).includes(query);
  return { title: T('Валюта'), rows: found ? [tetherResult] : [] };
}

const TRADINGVIEW_TYPES: readonly string[] = ['index', 'futures', 'currency'];

export function shouldSearchTradingView(category: SearchCategory): boolean {
  return category === 'all' || TRADINGVIEW_TYPES.includes(category);
}

const getResultType = ({ type, typespecs, tv: ticker }: TradingViewSearchResult): string =>
  getTypeFromTradingView(type, typespecs, ticker);

function createTradingViewSection({ category, tv, favorites, assetsAndQuotes: own }: SearchState): SearchSection {
  const title = 'TradingView';
  if (!shouldSearchTradingView(category)) return { rows: [] };
  if (tv === 'busy') return createNoteSection(T('Поиск на TradingView…'), title);
  if ('failure' in tv) return createNoteSection(tv.failure, title);
  const found = tv.filter((result) => {
    const kind = getResultType(result);
    return (TRADINGVIEW_TYPES.includes(kind) || (favorites && kind === 'crypto')) && isInCategory(kind, category);
  });
  if (found.length > 0) return { title, rows: found.slice(0, MAX_RESULTS.tv).map(createTradingViewResult) };
  const isOwn = ({ tv: ticker }: TradingViewSearchResult): boolean =>
    own.some(({ rows }) => rows.some(({ market }) => market.sym === ticker));
  const hasSharesOnly = category === 'all' && tv.some((result) => getResultType(result) === 'stock' && !isOwn(result));
  const message = hasSharesOnly
    ? T('Акции и фонды появляются здесь после того, как вы добавите их в активы')
    : T('Ничего не найдено');
  return createNoteSection(message, title);
}

export function getSearchSections(search: SearchState): SearchSection[] {
  const query = normalizeForSearch(search.text.trim());
  const coins = new CoinSearchQuery(search.text);
  const isFound = ({ title, name, src, market }: InstrumentInfo): boolean =>
    normalizeForSearch(`${title} ${name} ${src}`).includes(query) ||
    (market.src !== 'tv' && coins.matchesTicker(getCoinOfPair(market.src, market.sym)));
  const own = search.assetsAndQuotes.map(({ title, rows }) => ({
    title,
    rows: rows.filter((row) => isInCategory(getInstrumentType(row), search.category) && isFound(row)),
  }));
  const assets = own
    .flatMap(({ rows }) => rows)
    .filter(({ asset, market }) => asset && market.src === DEFAULT_EXCHANGE);
  const shownPairs = new Set(assets.map(({ market }) => market.sym));
  const others = query
    ? [searchExchangePairs(search, query, shownPairs), searchTether(search, query), createTradingViewSection(search)]
    : createSuggestions(search);
  const sections = [...own, ...others].filter((section: SearchSection) => section.rows.length > 0 || section.note);
  return sections.length > 0 ? sections : [createNoteSection(T('Ничего не найдено'))];
}
