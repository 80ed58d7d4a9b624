import { expect, test } from 'vitest';
import { CoinSearchQuery, getTickerOfTypedCoin } from './find-coins';

const LISTED = 'BTCDOM BCH ETC BITCOIN BTC ETH ENA SOL TUSD T TON DOGE NVDAX NVDAON'
  .split(' ')
  .map((base) => ({ base }));

function found(typed: string): string {
  const coins = new CoinSearchQuery(typed);
  const bases = LISTED.filter(({ base }) => coins.matchesTicker(base)).toSorted(coins.compareByRelevance);
  return bases.map(({ base }) => base).join(' ');
}

test.each([
  ['BTC, BTC/USDT, btc-usdt, btc_usdt, BTCUSDT, btc / usdt, BTC-USD, btc/eur', 'BTC BTCDOM'],
  ['btcusd', 'BTC'],
  // The coin is listed before another one that uses its name as a ticker.
  ['bitcoin, Bitcoin/USDT', 'BTC BITCOIN BCH'],
  ['биткоин, Биткойн, біткоїн, біткойн, БИТКОИН', 'BTC BCH'],
  ['ბიტკოინი, բիթքոին, bitkoin', 'BTC'],
  ['比特币', 'BTC BCH'],
  ['эфир, ефір, эфириум, Ethereum, éther, 以太', 'ETH ETC'],
  ['Éter, eter', 'ETH'],
  ['солана, solana, sol', 'SOL'],
  ['tusd', 'TUSD T'],
  ['nvda', 'NVDAON NVDAX'],
  ['usdt, constructor, /', ''],
])('searching for "%s" finds the right coins', (typed, bases) => {
  for (const words of typed.split(', ')) expect([words, found(words)]).toEqual([words, bases]);
});

test.each([
  ['биткоин', 'BTC'],
  ['bitcoin', 'BTC'],
  ['btc/usdt', 'BTC'],
  ['1000pepeusdt', '1000PEPE'],
  ['xyz / eur', 'XYZ'],
  ['e-th ', 'ETH'],
  ['яблоко', ''],
])('in an input field "%s" means the ticker "%s"', (typed, ticker) => expect(getTickerOfTypedCoin(typed)).toBe(ticker));
