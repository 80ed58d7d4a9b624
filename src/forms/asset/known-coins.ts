import type { Color } from '../../foundation/pictures/colors';

export interface KnownCoin {
  name: string;
  /** The coin's pair on the default exchange. Null for USDT, which needs no quote. */
  sym: string | null;
  /** The category that the coin gets when it is added by an import of monthly Excel workbooks. */
  cat: string;
  color: Color;
}

// Not translated: common coins, and the names of categories that the monthly workbooks use.
export const KNOWN_COINS: ReadonlyMap<string, KnownCoin> = new Map([
  ['BTC', { name: 'Bitcoin', sym: 'BTCUSDT', cat: 'Биткоин долгосрок', color: '#F7931A' }],
  ['ETH', { name: 'Ethereum', sym: 'ETHUSDT', cat: 'Альта', color: '#8C8CFF' }],
  ['SOL', { name: 'Solana', sym: 'SOLUSDT', cat: 'Альта', color: '#14F195' }],
  ['BNB', { name: 'BNB', sym: 'BNBUSDT', cat: 'Альта', color: '#F3BA2F' }],
  ['XMR', { name: 'Monero', sym: 'XMRUSDT', cat: 'Альта', color: '#FF6600' }],
  ['XAUT', { name: 'Tether Gold', sym: 'GOLD(XAUT)USDT', cat: 'Золото', color: '#D4AF37' }],
  ['COINon', { name: 'Coinbase', sym: 'COINONUSDT', cat: 'Токены акций', color: '#1652F0' }],
  ['MSTRon', { name: 'Strategy', sym: 'MSTRONUSDT', cat: 'Токены акций', color: '#E2462B' }],
  ['CRCLon', { name: 'Circle', sym: 'CRCLONUSDT', cat: 'Токены акций', color: '#2BD0B5' }],
  ['USDT', { name: 'Tether', sym: null, cat: 'Валютный фонд', color: '#26A17B' }],
  ['USDC', { name: 'USD Coin', sym: 'USDCUSDT', cat: 'Валютный фонд', color: '#2775CA' }],
]);
