/** Names and colours of the tickers that most portfolios have. */
export const KNOWN: ReadonlyMap<string, { name: string; color: string }> = new Map([
  ['BTC', { name: 'Bitcoin', color: '#F7931A' }],
  ['ETH', { name: 'Ethereum', color: '#8C8CFF' }],
  ['SOL', { name: 'Solana', color: '#14F195' }],
  ['BNB', { name: 'BNB', color: '#F3BA2F' }],
  ['XMR', { name: 'Monero', color: '#FF6600' }],
  ['XAUT', { name: 'Tether Gold', color: '#D4AF37' }],
  ['COINon', { name: 'Coinbase', color: '#1652F0' }],
  ['MSTRon', { name: 'Strategy', color: '#E2462B' }],
  ['CRCLon', { name: 'Circle', color: '#2BD0B5' }],
  ['USDT', { name: 'Tether', color: '#26A17B' }],
  ['USDC', { name: 'USD Coin', color: '#2775CA' }],
]);
