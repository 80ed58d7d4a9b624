import { recordOrEmpty } from '../../foundation/type-guards';
import { parseResponseRowsOrEmpty, getFirstNonEmptyText, type ResponseRow } from '../connection/parse-fields';
import { type CoinBalance, type NetworkReading, isNonNegativeNumeric, convertFromSmallestUnits } from './balances';
import { tryBlockchainNodesInTurn, createNodeError, type BlockchainNodeClient } from './node-client';

const DECIMALS = 9;
const COMMITMENT = 'confirmed';
const TOKEN_PROGRAM = 'TokenkegQfeZyiNwAJbNbGKPFXCWuBvf9Ss623VQ5DA';

const TOKENS_BY_MINT = new Map([
  ['EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v', 'USDC'],
  ['Es9vMFrzaCERmJfrF4H2FYD4KCoNkY11McCe8BenwNYB', 'USDT'],
  ['JUPyiwrYJFskUPiHa7hkeR8VUtAeFoSYbKedZNsDvCN', 'JUP'],
  ['DezXAZ8z7PnrnRJjz3wXBoRgixCa6xjnB7YaB1pPB263', 'BONK'],
  ['EKpQGSJtjMFqKZ9KQanSqYXRcF8fBopzLHYxdM65zcjm', 'WIF'],
  ['4k3Dyjzvzp8eMZWUXbBCjEvwSkkk59S5iCNLY3QrkX6R', 'RAY'],
  ['HZ1JovNiVvGrGNiiYvEozEVgZ58xaU3RKwX8eACQBCt3', 'PYTH'],
]);

/** Calls a method of a Solana node and returns the field `value` of the result. */
function callSolana(
  nodes: BlockchainNodeClient,
  method: string,
  params: unknown[],
  isValid: (value: unknown) => boolean,
): Promise<unknown> {
  return tryBlockchainNodesInTurn(nodes.getNodes('sol'), async (node) => {
    const { result, error } = recordOrEmpty(await nodes.post(node, { jsonrpc: '2.0', id: 1, method, params }));
    const { value } = recordOrEmpty(result);
    if (error || !isValid(value)) throw createNodeError('Solana', recordOrEmpty(error)['message']);
    return value;
  });
}

/**
 * Fetches an address's token accounts. If no node lists them, the accounts are requested by the addresses that wallets
 * use for the known tokens.
 */
async function fetchTokenAccounts(nodes: BlockchainNodeClient, address: string): Promise<ResponseRow[]> {
  const options = { encoding: 'jsonParsed', commitment: COMMITMENT };
  try {
    const params = [address, { programId: TOKEN_PROGRAM }, options];
    const listed = await callSolana(nodes, 'getTokenAccountsByOwner', params, Array.isArray);
    return parseResponseRowsOrEmpty(listed).map(({ account }) => recordOrEmpty(account));
  } catch {
    const { getAssociatedTokenAddress } = await import('./solana-token-accounts');
    const addresses = [...TOKENS_BY_MINT.keys()].map((mint) => getAssociatedTokenAddress(address, TOKEN_PROGRAM, mint));
    const isComplete = (value: unknown): boolean => Array.isArray(value) && value.length === addresses.length;
    return parseResponseRowsOrEmpty(await callSolana(nodes, 'getMultipleAccounts', [addresses, options], isComplete));
  }
}

export async function readSolanaAddress(nodes: BlockchainNodeClient, address: string): Promise<NetworkReading> {
  const [coin, accounts] = await Promise.all([
    callSolana(nodes, 'getBalance', [address, { commitment: COMMITMENT }], isNonNegativeNumeric),
    fetchTokenAccounts(nodes, address),
  ]);
  const tokens = accounts.flatMap((account): CoinBalance[] => {
    const { mint, tokenAmount } = ['data', 'parsed', 'info'].reduce((outer, key) => recordOrEmpty(outer[key]), account);
    const code = TOKENS_BY_MINT.get(getFirstNonEmptyText(mint));
    const { amount, decimals } = recordOrEmpty(tokenAmount);
    return code ? [[code, convertFromSmallestUnits(amount, decimals)]] : [];
  });
  return { balances: [['SOL', convertFromSmallestUnits(coin, DECIMALS)], ...tokens] };
}
