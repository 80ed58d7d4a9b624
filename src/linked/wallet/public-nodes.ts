/**
 * The public nodes of each blockchain without "https://", in the order in which they are tried. They must accept
 * requests from web pages without a key, and those of EVM networks also batches of ten calls.
 */
export const PUBLIC_NODES = {
  btc: ['blockstream.info/api', 'mempool.space/api'],
  ltc: ['litecoinspace.org/api'],
  eth: ['ethereum-rpc.publicnode.com', 'mainnet.gateway.tenderly.co'],
  bsc: ['bsc-rpc.publicnode.com', 'bsc-dataseed.bnbchain.org'],
  polygon: ['polygon-bor-rpc.publicnode.com', 'polygon.gateway.tenderly.co'],
  arb: ['arbitrum-one-rpc.publicnode.com', 'arb1.arbitrum.io/rpc'],
  base: ['base-rpc.publicnode.com', 'mainnet.base.org'],
  op: ['optimism-rpc.publicnode.com', 'mainnet.optimism.io'],
  tron: ['api.trongrid.io'],
  /** Only the second one lists the token accounts of an address. */
  sol: ['solana-rpc.publicnode.com', 'public.rpc.solanavibestation.com'],
  ton: ['tonapi.io'],
  /**
   * A fallback for the nodes in `ton`, with another API that only returns the balance of Toncoin and not those of
   * tokens.
   */
  tonReserve: ['toncenter.com'],
};

export type NodeId = keyof typeof PUBLIC_NODES;
