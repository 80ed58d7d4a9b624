import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { i18n } from '../../foundation/i18n';
import { getToday } from '../../foundation/time/days';
import { currency } from '../../market/currency';
import { ex, type MarketPair } from '../../market/ex';
import { tv, type TradingViewSearchResult } from '../../market/shares/tv';
import { fillInMissingAssetFields, createPendingAsset } from './pending-asset';
import { assignDefaultCategoryIfCategoriesOff, addOrRestoreAssetWithPurchase } from './save-asset';
import { InstrumentSearch, type InstrumentMarket, searchPairs } from './instrument-search';

const pair = (base: string): MarketPair => ({ sym: `${base}USDT`, base, p: 1, stock: base.endsWith('ON') });
const listed = (symbol: string, type = 'stock'): TradingViewSearchResult => ({
  tv: `X:${symbol}`,
  symbol,
  name: symbol,
  type,
  typespecs: '',
  exchange: 'X',
  cur: 'USD',
  country: 'US',
  logo: null,
});

/** Returns the listed search results in their order, each as its ticker, currency code or id. */
function shown(search: InstrumentSearch): string[] {
  return search.getResults().map((found) => {
    if (found.kind === 'pair') return found.pair.base;
    if (found.kind === 'listed') return found.found.symbol;
    return found.kind === 'money' ? found.code : found.id;
  });
}

function searchOf(market: InstrumentMarket): InstrumentSearch {
  return new InstrumentSearch(market, true, () => {});
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each<[query: string, found: string[]]>([
  ['BTCUSDT', ['BTC', 'BTCB', 'BTCDOM']],
  ['nvda', ['NVDA', 'NVDAON', 'NVDAX']],
  ['usdt', []],
])('a search of trading pairs for "%s" ignores the quote currency and lists an exact match first', (query, found) => {
  const pairs = ['BTCDOM', 'NVDAX', 'NVDAON', 'NVDA', 'BTCB', 'BTC', 'ETH', 'USDT'].map(pair);
  expect(searchPairs(pairs, query).map(({ base }) => base)).toEqual(found);
});

function foundBy(market: InstrumentMarket, ...queries: string[]): string[][] {
  const search = searchOf(market);
  return queries.map((query) => {
    search.setQuery(query);
    return shown(search);
  });
}

test('currencies are found by code, name and country', () => {
  expect(foundBy('money', 'рубль', 'eu', 'pl', 'польша')).toEqual([['RUB', 'BYN'], ['EUR'], ['PLN'], ['PLN']]);
  expect(foundBy('money', 'германия', 'Germany', 'сша')).toEqual([['EUR'], ['EUR'], ['USD']]);
});

test('an empty search lists all display currencies, the user’s own first', () => {
  engine.set(createDiary());
  Object.assign(engine.get()?.settings ?? {}, { curList: ['KGS', 'PLN'] });
  const [found = []] = foundBy('money', '');
  expect(found.slice(0, 4)).toEqual(['KGS', 'PLN', 'USD', 'RUB']);
  expect(new Set(found)).toEqual(new Set(['USD', ...currency.FIATS.map(({ code }) => code)]));
});

test('currencies are found by their name in the language of the interface, also without diacritics', () => {
  i18n.add('en', { 'Польский злотый': 'Polish zloty' });
  i18n.add('pl', { 'Польский злотый': 'Złoty polski' });
  i18n.set('pl');
  expect(foundBy('money', 'złoty', 'zlo')).toEqual([['PLN'], ['PLN']]);
  // A search among coins finds a currency only by its full code or name.
  expect(foundBy('crypto', 'pln', 'zloty', 'pol')).toEqual([['PLN'], ['PLN'], []]);
  i18n.set('ru');
});

test('dollars in cash are added as an asset only once and are valued without an exchange rate', () => {
  engine.set(createDiary());
  const picked = createPendingAsset({ kind: 'money', code: 'USD', name: 'US dollar' });
  for (const qty of [200, 300]) {
    const bought = { type: 'deposit' as const, d: getToday(), asset: 'USD', qty };
    addOrRestoreAssetWithPurchase(
      assignDefaultCategoryIfCategoriesOff(fillInMissingAssetFields(picked)),
      picked.builtin,
      bought,
    );
  }
  expect(engine.get()?.assets.filter(({ ticker }) => ticker === 'USD')).toHaveLength(1);
  expect(engine.liveView({}).a['USD']).toMatchObject({ q: 500, v: 500, live: true });
});

test('a stock whose ticker equals a currency’s code is listed before that currency', async () => {
  vi.spyOn(tv, 'search').mockResolvedValue([listed('AMDL'), listed('AMD')]);
  const search = searchOf('listed');
  search.setQuery('amd');
  await vi.runAllTimersAsync();
  expect(shown(search)).toEqual(['AMD', 'AMD', 'AMDL']);
  expect(search.getResults().map(({ kind }) => kind)).toEqual(['listed', 'money', 'listed']);
});

test('a search among coins shows partly matching currencies only if no coin matches', async () => {
  vi.spyOn(ex, 'symbols').mockResolvedValue([pair('POL')]);
  const search = searchOf('crypto');
  for (const [query, found] of [
    ['злот', ['PLN']],
    ['pol', ['POL']],
    ['xyz', []],
  ] as const) {
    search.setQuery(query);
    await vi.runAllTimersAsync();
    expect(shown(search)).toEqual(found);
  }
  expect(search.isEmpty).toBe(true);
});

test('after exchanges failed to respond, typing another character requests their pairs again', async () => {
  const symbols = vi
    .spyOn(ex, 'symbols')
    .mockResolvedValueOnce([])
    .mockResolvedValue([pair('USDE'), pair('USDT'), pair('USUAL')]);
  const search = searchOf('crypto');
  search.setQuery('u');
  await vi.runAllTimersAsync();
  expect(search.statusMessage?.failed).toBe(true);
  search.setQuery('us');
  await vi.runAllTimersAsync();
  expect([search.statusMessage, shown(search), symbols.mock.calls.length]).toEqual([
    null,
    ['USDT', 'USDC', 'USDE', 'USUAL'],
    2,
  ]);
});

test('TradingView is searched once the user pauses typing, and a late response to an older query is ignored', async () => {
  const answers: ((found: TradingViewSearchResult[]) => void)[] = [];
  const asked = vi.spyOn(tv, 'search').mockImplementation(() => new Promise((answer) => void answers.push(answer)));
  const search = searchOf('listed');
  for (const query of ['A', 'AA', 'AAP']) search.setQuery(query);
  await vi.advanceTimersByTimeAsync(400);
  search.setQuery('AAPL');
  await vi.advanceTimersByTimeAsync(400);
  answers[1]?.([listed('AAPL'), listed('AAPLX', 'crypto')]);
  answers[0]?.([listed('AAPD')]);
  await vi.runAllTimersAsync();
  expect(asked.mock.calls).toEqual([['AAP'], ['AAPL']]);
  expect(shown(search)).toEqual(['AAPL']);
  search.setPickedText('AAPL');
  expect(shown(search)).toEqual([]);
});
