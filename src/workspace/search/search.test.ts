import { afterEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { ex, type MarketPair } from '../../market/ex';
import type { TradingViewSearchResult } from '../../market/shares/search';
import { listChartableAssetsAndQuotes } from '../tabs/assets-and-quotes';
import { getTokenType, formatTokenTicker, getTokenDescription, getTypeFromTradingView } from './instrument-types';
import { loadExchangePairs, pickOnePairPerCoin } from './exchange-pairs';
import { type SearchState, getSearchSections } from './search-sections';

afterEach(() => vi.useRealTimers());

test.each([
  ['GOLD(XAUT)', 'commodity', 'GOLD(XAUT)', 'Золото · Tether Gold'],
  ['OIL(USOON)', 'commodity', 'OIL (USOon)', 'Нефть WTI · United States Oil'],
  ['RBNO', 'commodity', 'RBNO', 'Нефть Brent · United States Brent Oil'],
  ['GLDG', 'commodity', 'GLDG', 'Золото · SPDR Gold Trust'],
  ['CPERON', 'commodity', 'CPERon', 'Медь · United States Copper'],
  ['NVDAON', 'stock', 'NVDAon', 'Токен акции'],
  ['AAPLX', 'stock', 'AAPLX', 'Токен акции'],
  ['SPYX', 'stock', 'SPYX', 'Индексный фонд · S&P 500'],
  ['USD1', 'currency', 'USD1', ''],
  ['RUNE', 'crypto', 'RUNE', ''],
  ['TON', 'crypto', 'TON', ''],
  ['constructor', 'crypto', 'constructor', ''],
])('the token %s is of the kind "%s" and written as %s', (base, ...expected) => {
  expect([getTokenType(base), formatTokenTicker(base), getTokenDescription(base)]).toEqual(expected);
});

test.each([
  ['futures', 'crypto', 'CME:BTC1!', 'futures'],
  ['index', 'crypto', 'CRYPTOCAP:TOTAL', 'crypto'],
  ['commodity', '', 'NYMEX:CL1!', 'futures'],
  ['Forex', '', 'FX:EURUSD', 'currency'],
  ['fund', 'etf', 'AMEX:GOLD', 'stock'],
  ['cfd', 'index', 'X:US500', 'index'],
  ['bond', '', 'x:silver', 'commodity'],
  ['bond', '', 'TVC:US10Y', ''],
])('a TradingView instrument of type %s (%s) with the ticker %s is of the kind "%s"', (type, specs, ticker, kind) =>
  expect(getTypeFromTradingView(type, specs, ticker)).toBe(kind),
);

const entries = (bases: string): MarketPair[] =>
  bases.split(' ').map((base) => ({ sym: `${base}USDT`, base, p: 1, stock: false }));
const onTv = (symbol: string, type: string): TradingViewSearchResult => ({
  tv: `X:${symbol}`,
  symbol,
  type,
  exchange: 'X',
  name: '',
  typespecs: '',
  cur: '',
  country: '',
  logo: null,
});
const TV = [onTv('I', 'index'), onTv('S', 'stock'), onTv('C', 'spot'), onTv('F1!', 'futures'), onTv('G', 'commodity')];

/**
 * Returns the sections of the search results, each as one text with its title, first rows and note. The portfolio has
 * the asset BTC and the archived asset ETH.
 */
function found(search: Partial<SearchState>): string[] {
  const doc = engine.newDb();
  engine.set(doc);
  Object.assign(doc.settings, {
    quotes: [{ src: 'tv', sym: 'SP:SPX', name: 'S&P 500', type: 'index' }],
    quotes360: true,
  });
  for (const id of ['BTC', 'ETH'])
    engine.addAsset({ id, ticker: id, sym: `${id}USDT`, cat: engine.FUND, kind: 'market' });
  Object.assign(engine.asset('ETH') ?? {}, { archived: true });
  const pairs = pickOnePairPerCoin(
    entries('BTCST BTC2 BTC ETH USDC NVDAON PPLTON CPERON XAUT'),
    entries('BTC BTCB SLVON ZZZ'),
  );
  const known = {
    text: '',
    category: 'all',
    favorites: false,
    assetsAndQuotes: listChartableAssetsAndQuotes(),
    pairs,
    tv: [],
  } as const;
  return getSearchSections({ ...known, ...search }).map(
    ({ title = '', rows, note = '' }) =>
      `${title}: ${rows
        .slice(0, 5)
        .map((row) => row.title)
        .join(', ')}${note}`,
  );
}

const NONE = 'TradingView: Ничего не найдено';
const SHARES = Array.from({ length: 301 }, (_, i) => `S${i}ON`).join(' ');

test.each<[Partial<SearchState>, string[]]>([
  [{}, ['Портфель: BTC', 'Котировки: S&P 500']],
  [{ text: ' btc' }, ['Портфель: BTC', 'Криптобиржи: BTC2, BTCB, BTCST', NONE]],
  [{ text: 'eth', category: 'crypto' }, ['Криптобиржи: ETH']],
  [{ text: 'золото', category: 'commodity' }, ['Криптобиржи: XAUT']],
  [{ text: 'usdc', category: 'crypto' }, [': Ничего не найдено']],
  [{ text: 'tether', category: 'currency' }, ['Валюта: USDT / USD', NONE]],
  [
    { category: 'crypto' },
    ['Портфель: BTC', 'Популярные: BTC, ETH, SOL, BNB, XRP', 'Все пары бирж · 4: BTC2, BTCB, BTCST, ZZZ'],
  ],
  [{ category: 'commodity' }, ['Токены на биржах: XAUT, SLVon, CPERon, PPLTon']],
  [
    { category: 'stock', pairs: pickOnePairPerCoin(entries(SHARES), []) },
    ['Токены акций на биржах: S0on, S100on, S101on, S102on, S103onВведите тикер, чтобы найти остальные'],
  ],
  [{ category: 'stock', pairs: [] }, ['Токены акций: Биржи сейчас не дали список токенов']],
  [{ text: 'zzz', category: 'crypto', pairs: [] }, ['Криптобиржи: Биржи сейчас не дали список токенов']],
  [{ text: 'qq', pairs: null, tv: 'busy' }, ['Криптобиржи: Загрузка…', 'TradingView: Поиск на TradingView…']],
  [{ text: 'qq', tv: { failure: 'нет связи' } }, ['TradingView: нет связи']],
  [{ text: 'qq', tv: TV }, ['TradingView: I · X, F1! · X']],
  [{ text: 'qq', tv: TV, favorites: true }, ['TradingView: I · X, C · X, F1! · X']],
  [{ text: 'qq', tv: TV, category: 'futures', pairs: null }, ['TradingView: F1! · X']],
  [
    { text: 'apple', tv: [onTv('S', 'stock')] },
    ['TradingView: Акции и фонды появляются здесь после того, как вы добавите их в активы'],
  ],
  [{ text: 'apple', tv: [onTv('S', 'stock')], category: 'index' }, [NONE]],
])('the search shows the right sections, case %#', (search, sections) => expect(found(search)).toEqual(sections));

const bases = async (): Promise<string> => (await loadExchangePairs()).map(({ base }) => base).join('');

test('an exchange’s pairs are cached for ten minutes, and a failed request is repeated by the next search', async () => {
  vi.useFakeTimers();
  const symbols = vi.spyOn(ex, 'symbols');
  symbols.mockResolvedValueOnce(entries('A')).mockRejectedValueOnce(new Error('429')).mockResolvedValue(entries('B'));
  expect([await Promise.all([bases(), bases()]), await bases(), await bases()]).toEqual([['A', 'A'], 'AB', 'AB']);
  expect(symbols).toHaveBeenCalledTimes(3);
  vi.advanceTimersByTime(601_000);
  expect(await bases()).toBe('B');
});
