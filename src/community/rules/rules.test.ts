import { expect, test } from 'vitest';
import { STICKER_SHEETS } from '../stickers/sticker-sheets';
import { isAboutCoin, getCoinSearchTerms, type CoinSearchTerms } from './coin-search-terms';
import { BADGES, isProfileGlowAllowed, getRatingRequiredForSticker, getRankIndexOfSticker } from './look';
import { validateUserName } from './names';
import { getRatingLevel, getRating } from './ranks';
import { parseTickers } from './tickers';

test.each([
  [0, { name: 'Новичок', part: 0, next: 30, nextName: 'Креветка' }],
  [29.5, { name: 'Креветка', part: 0 }],
  ['120', { name: 'Краб', key: 'lv2' }],
  [25_000, { i: 11, next: null, nextName: null, part: 1 }],
  [-0.4, { i: 0, neg: false, part: 0 }],
  [undefined, { i: 0 }],
  [-1, { i: -1, key: 'ng1', next: 0, nextName: 'Новичок', part: 23 / 24, neg: true }],
  [-24, { i: -1, part: 0 }],
  [-25, { name: 'Хомяк', next: -24, nextName: 'Бумажные руки', part: 49 / 50 }],
  [-1000, { name: 'Скамер', next: -999, part: 1000 / 1001 }],
  [-5000, { i: -7, part: 0 }],
])('a rating of %s has the right rank and progress to the next one', (rating, rank) =>
  expect(getRatingLevel(rating)).toMatchObject(rank),
);

test('a rating of 0 in the stats counts as a rating, not as a missing one', () => {
  expect([{ stats: { rating: 0 }, rating: 7 }, { stats: {}, rating: 7 }, null].map(getRating)).toEqual([0, 7, 0]);
});

test('stickers are in the order of the sprite sheet, and a rank’s sticker needs the rating of its rank', () => {
  expect(BADGES.map(([key]) => key)).toEqual(Object.keys(STICKER_SHEETS.badges.index));
  expect(['candles', 'diamond', 'constructor'].map(getRankIndexOfSticker)).toEqual([3, -1, -1]);
  expect(['candles', 'sprout', 'diamond'].map(getRatingRequiredForSticker)).toEqual([250, 0, null]);
  expect(['sprout', 'diamond', null].map((badge) => isProfileGlowAllowed({ badge, glow: 'neon' }))).toEqual([
    true,
    false,
    false,
  ]);
});

test.each([
  [['ab', '1abc', 'a bc', 'a'.repeat(25), 'Марія', 'abc\n'], 'login_format'],
  [['Иван_trader'], 'login_mixed'],
  [['a.b-c1', 'Ёж_7'], null],
])('the user names %j give the error %s', (names, fault) =>
  expect(names.map(validateUserName)).toEqual(names.map(() => fault)),
);

test('the first ten valid tickers are used, without duplicates', () => {
  expect(parseTickers('btc, eth;btc  sol')).toEqual(['BTC', 'ETH', 'SOL']);
  expect(parseTickers(['a/b', 'x'.repeat(21), ...'abcdefghijkl'])).toEqual([...'ABCDEFGHIJ']);
});

test.each([
  [{ sym: 'ETHUSDT', name: 'Ethereum' }, ['ETH', 'Ethereum', 'эфириум', 'эфир']],
  [{ sym: 'usdt' }, ['USDT', 'Tether', 'тезер']],
  [{ sym: 'PEPE-USD', name: 'Pepe' }, ['PEPE', 'Pepe']],
  [{ sym: 'AAPL', name: 'Apple, Inc.' }, ['AAPL']],
])('the search terms for the coin %j are its ticker and its names', (coin, words) =>
  expect(getCoinSearchTerms(coin)?.words).toEqual(words),
);

test.each([
  ['BTC', { symbols: ['btcusdt'] }, true],
  ['BTC', { title: '(BTC)' }, true],
  ['BTC', { text: 'Bitcoin Cash' }, true],
  ['BTC', { text: 'WBTC, btc, BTCы' }, false],
  ['SOL', { text: 'Купил Солану' }, true],
  ['SPX', { text: 's&p 500' }, true],
  ['TRX', { text: 'Электронные деньги, Armstrong' }, false],
])('whether a post is about %s: %j gives %s', (sym, item, is) =>
  expect(isAboutCoin(item, getCoinSearchTerms({ sym }) as CoinSearchTerms)).toBe(is),
);
