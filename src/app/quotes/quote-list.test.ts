import '../../market/ex';
import { beforeEach, describe, expect, it } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import type { QuoteItem } from '../../market/types';
import { getQuoteFigures, selectQuoteTicker } from './quote-display';
import { DEFAULT_QUOTES, getQuoteList } from './quote-list';
import { state } from '../state';

const bitcoin = { src: 'mexc', sym: 'BTCUSDT', name: 'BTC' };
const [index] = DEFAULT_QUOTES;
const minutesAgo = (minutes: number) => ({ p: 1, ts: Date.now() - minutes * 60_000 });
const names = (): string[] => getQuoteList().map(({ name }) => name);

describe('the quote list', () => {
  it('starts as a copy of the built-in one, stored in the settings', () => {
    const doc = engine.set(createDiary());
    expect(getQuoteList()).toEqual(DEFAULT_QUOTES);
    getQuoteList().pop();
    expect([getQuoteList().length, doc.settings.quotes?.length, DEFAULT_QUOTES.length]).toEqual([6, 6, 7]);
  });

  it('is updated once from an older version, and quotes that are removed later don’t return', () => {
    const doc = engine.set(createDiary());
    doc.settings.quotes = [
      { src: 'bc', sym: 'X', name: 'X' },
      bitcoin,
      { src: 'tv', sym: 'R', name: 'R', fx: true },
      { src: 'bc', sym: 'Y', name: 'Y' },
    ];
    delete doc.settings.quotes360;
    expect(names()).toEqual(['BTC', 'Доллар США', 'USTC / USDT', 'USDT / USD']);
    getQuoteList().splice(2);
    expect(names()).toEqual(['BTC', 'Доллар США']);
    doc.settings.quotes = [];
    expect(names()).toEqual([]);
  });
});

describe('the ticker whose quote is shown', () => {
  const item: QuoteItem = { src: 'tv', sym: 'A', alt: ['B', 'C'], yf: 'Y', name: 'Index' };

  beforeEach(() => {
    for (const ticker of Object.keys(state.tvq)) delete state.tvq[ticker];
  });

  it.each<[name: string, feeds: Record<string, { p: number | null; ts: number }>, ticker: string]>([
    ['nobody said anything', {}, 'A'],
    ['the main one while it is fresh', { A: minutesAgo(9), B: minutesAgo(1) }, 'A'],
    [
      'then the next that is',
      { A: minutesAgo(11), B: { ...minutesAgo(0), p: null }, C: minutesAgo(2), 'YF:Y': minutesAgo(0) },
      'C',
    ],
    ['the last that spoke when none is', { A: minutesAgo(50), 'YF:Y': minutesAgo(20), C: minutesAgo(30) }, 'YF:Y'],
  ])('%s', (_, feeds, ticker) => {
    Object.assign(state.tvq, feeds);
    expect(selectQuoteTicker(item)).toBe(ticker);
  });

  it('is named where it isn’t the main one', () => {
    Object.assign(state.tvq, { 'YF:Y': { ...minutesAgo(1), p: 2500, ch: 0.01, cur: 'USD' } });
    expect(getQuoteFigures(item)).toMatchObject({ p: 2500, ch: 0.01, sub: 'Y · Yahoo Finance', ticker: 'YF:Y' });
    expect(index && getQuoteFigures(index)).toMatchObject({ p: null, text: '—', sub: null });
  });
});
