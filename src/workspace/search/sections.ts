/** Creates the sections of the search results for a query and a category. */
import { T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { baseOf } from '../../market/exchanges/exchanges';
import { CoinSearch } from '../../market/exchanges/find-coins';
import { FX, STABLE } from '../../market/rates/instruments';
import type { TvSearchResult } from '../../market/shares/search';
import type { InstrumentInfo } from '../tabs/instrument-info';
import { byCode, type OwnInstrumentGroup } from '../tabs/own-instruments';
import { commodityOf, type InstrumentType, metaKind, tvKind } from './instrument-types';
import {
  createCoinResult,
  type SearchResult,
  createListedResult,
  createPairResult,
  createStablecoinResult,
  createTetherResult,
  createTradingViewResult,
} from './results';
import type { ExchangePair } from './pairs';
import { POPULAR } from './popular';

export type SearchCategory = InstrumentType | 'all';

export interface SearchState {
  text: string;
  category: SearchCategory;
  /** Whether the search was opened to add a favourite. Only then are coins from TradingView offered. */
  favorites: boolean;
  own: readonly OwnInstrumentGroup[];
  /** Null while the pairs are loading. */
  pairs: readonly ExchangePair[] | null;
  tv: readonly TvSearchResult[] | 'busy' | { failure: string };
}

export interface SearchSection {
  title?: string;
  rows: SearchResult[];
  /** A note below the rows. */
  note?: string;
}

const MOST = { coins: 600, tokens: 300, matches: 20, tv: 15 };
const FIRST_COMMODITIES = ['Золото', 'Серебро', 'Нефть WTI', 'Нефть Brent', 'Природный газ'];

const note = (text: string, title?: string): SearchSection => ({ title, rows: [], note: text });
const fits = (kind: string, category: SearchCategory): boolean => category === 'all' || kind === category;
const byBase = (a: ExchangePair, b: ExchangePair): number => byCode(a.base, b.base);

/** Returns a sort key. The most popular commodities have digits, which come before letters. */
function placeOf({ base }: ExchangePair): string {
  const phrase = commodityOf(base)?.[0] ?? '';
  return FIRST_COMMODITIES.includes(phrase) ? String(FIRST_COMMODITIES.indexOf(phrase)) : phrase;
}

function byCommodity(a: ExchangePair, b: ExchangePair): number {
  return byCode(placeOf(a), placeOf(b)) || byBase(a, b);
}

function otherCoins(pairs: SearchState['pairs']): SearchSection {
  if (!pairs) return note(T('Загрузка…'));
  const popular = new Set(POPULAR.crypto.map(([, ticker]) => ticker));
  const coins = pairs.filter(({ kind, base }) => kind === 'crypto' && !popular.has(base)).toSorted(byBase);
  return {
    title: `${T('Все пары бирж')} · ${coins.length}`,
    rows: coins.slice(0, MOST.coins).map(createPairResult),
    note: coins.length > MOST.coins ? T('Введите тикер, чтобы найти остальные') : undefined,
  };
}

function tokens(pairs: SearchState['pairs'], tokenType: 'stock' | 'commodity'): SearchSection[] {
  const isShares = tokenType === 'stock';
  const found = (pairs ?? []).filter(({ kind }) => kind === tokenType).toSorted(isShares ? byBase : byCommodity);
  if (found.length === 0) {
    const message = pairs ? T('Биржи сейчас не дали список токенов') : T('Загрузка…');
    return [note(message, isShares ? T('Токены акций') : T('Товарные токены'))];
  }
  const title = isShares ? T('Токены акций на биржах') : T('Токены на биржах');
  return [{ title, rows: found.slice(0, MOST.tokens).map(createPairResult) }];
}

function offered({ category, pairs }: SearchState): SearchSection[] {
  switch (category) {
    case 'all':
      return [];
    case 'crypto':
      return [{ title: T('Популярные'), rows: POPULAR.crypto.map(createCoinResult) }, otherCoins(pairs)];
    case 'currency':
      return [
        { title: T('Стейблкоины'), rows: [createTetherResult(), ...STABLE.map(createStablecoinResult)] },
        { title: T('Валютные пары'), rows: FX.map((pair) => createListedResult(pair, 'currency')) },
      ];
    case 'index':
    case 'futures':
      return [
        { title: T('Популярные'), rows: POPULAR[category].map((listed) => createListedResult(listed, category)) },
      ];
    default:
      return tokens(pairs, category);
  }
}

/** Searches the pairs of the exchanges. `shownPairs` are already listed as the portfolio's assets. */
function onExchanges(
  { category, pairs, text }: SearchState,
  query: string,
  shownPairs: ReadonlySet<string>,
): SearchSection {
  const title = T('Криптобиржи');
  if (!pairs?.length) {
    if (category === 'index' || category === 'futures') return { rows: [] };
    return note(pairs ? T('Биржи сейчас не дали список токенов') : T('Загрузка…'), title);
  }
  const coins = new CoinSearch(text);
  const matches = ({ base, sought }: ExchangePair): boolean =>
    coins.matchesTicker(base) || sought.name.startsWith(query) || sought.sub.includes(query);
  const found = pairs.filter((pair) => fits(pair.kind, category) && matches(pair) && !shownPairs.has(pair.sym));
  const first = found.toSorted(coins.order).slice(0, MOST.matches);
  return { title, rows: first.map(createPairResult) };
}

function tether({ category }: SearchState, query: string): SearchSection {
  const tetherResult = createTetherResult();
  const found =
    fits('currency', category) && normalizeForSearch(`${tetherResult.title} ${tetherResult.sub}`).includes(query);
  return { title: T('Валюта'), rows: found ? [tetherResult] : [] };
}

const OF_TRADINGVIEW: readonly string[] = ['index', 'futures', 'currency'];

export function shouldSearchTradingView(category: SearchCategory): boolean {
  return category === 'all' || OF_TRADINGVIEW.includes(category);
}

const kindOf = ({ type, typespecs, tv: ticker }: TvSearchResult): string => tvKind(type, typespecs, ticker);

function onTradingView({ category, tv, favorites, own }: SearchState): SearchSection {
  const title = 'TradingView';
  if (!shouldSearchTradingView(category)) return { rows: [] };
  if (tv === 'busy') return note(T('Поиск на TradingView…'), title);
  if ('failure' in tv) return note(tv.failure, title);
  const found = tv.filter((result) => {
    const kind = kindOf(result);
    return (OF_TRADINGVIEW.includes(kind) || (favorites && kind === 'crypto')) && fits(kind, category);
  });
  if (found.length > 0) return { title, rows: found.slice(0, MOST.tv).map(createTradingViewResult) };
  const isOwn = ({ tv: ticker }: TvSearchResult): boolean =>
    own.some(({ rows }) => rows.some(({ market }) => market.sym === ticker));
  const hasSharesOnly = category === 'all' && tv.some((result) => kindOf(result) === 'stock' && !isOwn(result));
  const message = hasSharesOnly
    ? T('Акции и фонды появляются здесь после того, как вы добавите их в активы')
    : T('Ничего не найдено');
  return note(message, title);
}

export function getSearchSections(search: SearchState): SearchSection[] {
  const query = normalizeForSearch(search.text.trim());
  const coins = new CoinSearch(search.text);
  const isFound = ({ title, name, src, market }: InstrumentInfo): boolean =>
    normalizeForSearch(`${title} ${name} ${src}`).includes(query) ||
    (market.src !== 'tv' && coins.matchesTicker(baseOf(market.src, market.sym)));
  const own = search.own.map(({ title, rows }) => ({
    title,
    rows: rows.filter((row) => fits(metaKind(row), search.category) && isFound(row)),
  }));
  const assets = own.flatMap(({ rows }) => rows).filter(({ asset, market }) => asset && market.src === 'mexc');
  const shownPairs = new Set(assets.map(({ market }) => market.sym));
  const others = query
    ? [onExchanges(search, query, shownPairs), tether(search, query), onTradingView(search)]
    : offered(search);
  const sections = [...own, ...others].filter((section: SearchSection) => section.rows.length > 0 || section.note);
  return sections.length > 0 ? sections : [note(T('Ничего не найдено'))];
}
