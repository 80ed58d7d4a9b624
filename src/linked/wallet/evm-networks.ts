/**
 * The six networks on which an EVM address is read, and the tokens that are looked up. The order of a network's tokens
 * must not change, because account connections store their last balances by position.
 */
import type { NodeId } from './public-nodes';

export interface EvmNetwork {
  id: NodeId;
  name: string;
  coin: string;
  tokens: readonly (readonly [code: string, contract: string, decimals: number, pricedAs?: string])[];
}

export const EVM_NETWORKS: readonly EvmNetwork[] = [
  {
    id: 'eth',
    name: 'Ethereum',
    coin: 'ETH',
    tokens: [
      ['USDT', '0xdac17f958d2ee523a2206206994597c13d831ec7', 6],
      ['USDC', '0xa0b86991c6218b36c1d19d4a2e9eb0ce3606eb48', 6],
      ['DAI', '0x6b175474e89094c44da98b954eedeac495271d0f', 18],
      ['WBTC', '0x2260fac5e5542a773aa44fbcfedf7c193bc2c599', 8, 'BTC'],
      ['WETH', '0xc02aaa39b223fe8d0a0e5c4f27ead9083c756cc2', 18, 'ETH'],
      ['LINK', '0x514910771af9ca656af840dff83e8264ecf986ca', 18],
      ['UNI', '0x1f9840a85d5af5bf1d1762f925bdaddc4201f984', 18],
      ['SHIB', '0x95ad61b0a150d79219dcf64e1e6cc01f0b64c4ce', 18],
      ['PEPE', '0x6982508145454ce325ddbe47a25d4ec3d2311933', 18],
    ],
  },
  {
    id: 'bsc',
    name: 'BNB Chain',
    coin: 'BNB',
    tokens: [
      ['USDT', '0x55d398326f99059ff775485246999027b3197955', 18],
      ['USDC', '0x8ac76a51cc950d9822d68b83fe1ad97b32cd580d', 18],
      ['FDUSD', '0xc5f0f7b66764f6ec8c8dff7ba683102295e16409', 18],
      ['BTCB', '0x7130d2a12b9bcbfae4f2634d864a1ee1ce3ead9c', 18, 'BTC'],
      ['ETH', '0x2170ed0880ac9a755fd29b2688956bd959f933f8', 18],
      ['CAKE', '0x0e09fabb73bd3ade0a17ecc321fd13a19e81ce82', 18],
    ],
  },
  {
    id: 'polygon',
    name: 'Polygon',
    coin: 'POL',
    tokens: [
      ['USDT', '0xc2132d05d31c914a87c6611c10748aeb04b58e8f', 6],
      ['USDC', '0x3c499c542cef5e3811e1192ce70d8cc03d5c3359', 6],
      ['USDC', '0x2791bca1f2de4661ed88a30c99a7a9449aa84174', 6],
      ['WETH', '0x7ceb23fd6bc0add59e62ac25578270cff1b9f619', 18, 'ETH'],
      ['WBTC', '0x1bfd67037b42cf73acf2047067bd4f2c47d9bfd6', 8, 'BTC'],
    ],
  },
  {
    id: 'arb',
    name: 'Arbitrum',
    coin: 'ETH',
    tokens: [
      ['USDT', '0xfd086bc7cd5c481dcc9c85ebe478a1c0b69fcbb9', 6],
      ['USDC', '0xaf88d065e77c8cc2239327c5edb3a432268e5831', 6],
      ['USDC', '0xff970a61a04b1ca14834a43f5de4533ebddb5cc8', 6],
      ['ARB', '0x912ce59144191c1204e64559fe8253a0e49e6548', 18],
      ['WBTC', '0x2f2a2543b76a4166549f7aab2e75bef0aefc5b0f', 8, 'BTC'],
    ],
  },
  {
    id: 'base',
    name: 'Base',
    coin: 'ETH',
    tokens: [
      ['USDC', '0x833589fcd6edb6e08f4c7c32d4f71b54bda02913', 6],
      ['cbBTC', '0xcbb7c0000ab88b473b1f5afd9ef808440eed33bf', 8, 'BTC'],
    ],
  },
  {
    id: 'op',
    name: 'Optimism',
    coin: 'ETH',
    tokens: [
      ['USDT', '0x94b008aa00579c1307b0ef2c499ad98a8ce58e58', 6],
      ['USDC', '0x0b2c639c533813f4aa9d7837caf62653d097ff85', 6],
      ['OP', '0x4200000000000000000000000000000000000042', 18],
    ],
  },
];
