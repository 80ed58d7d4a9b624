import type { AccountConnection } from '../../diary/types';
import { arrayOrEmpty, recordOrEmpty } from '../../foundation/type-guards';
import { parseResponseRowsOrEmpty, getFirstNonEmptyText, type ResponseRow } from '../connection/parse-fields';
import { type NetworkReading, isNonNegativeNumeric, convertFromSmallestUnits } from './balances';
import { tryBlockchainNodesInTurn, createNodeError, type BlockchainNodeClient } from './node-client';

const DECIMALS = 9;
const COMMITMENT = 'confirmed';
/** Public nodes return at most this many accounts at once. */
const MAX_ACCOUNTS_PER_REQUEST = 10;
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
 * use for the known tokens, and by those of the last reading.
 */
async function fetchTokenAccounts(
  nodes: BlockchainNodeClient,
  owner: string,
  lastAddresses: readonly string[],
): Promise<ResponseRow[]> {
  const options = { encoding: 'jsonParsed', commitment: COMMITMENT };
  try {
    const params = [owner, { programId: TOKEN_PROGRAM }, options];
    return parseResponseRowsOrEmpty(await callSolana(nodes, 'getTokenAccountsByOwner', params, Array.isArray));
  } catch {
    const { getAssociatedTokenAddress } = await import('./solana-token-accounts');
    const usual = [...TOKENS_BY_MINT.keys()].map((mint) => getAssociatedTokenAddress(owner, TOKEN_PROGRAM, mint));
    const addresses = [...new Set([...usual, ...lastAddresses])];
    const rows: ResponseRow[] = [];
    while (rows.length < addresses.length) {
      const part = addresses.slice(rows.length, rows.length + MAX_ACCOUNTS_PER_REQUEST);
      const isComplete = (value: unknown): boolean => Array.isArray(value) && value.length === part.length;
      const accounts = parseResponseRowsOrEmpty(
        await callSolana(nodes, 'getMultipleAccounts', [part, options], isComplete),
      );
      rows.push(...part.map((pubkey, place) => ({ pubkey, account: accounts[place] })));
    }
    return rows;
  }
}

export async function readSolanaAddress(
  nodes: BlockchainNodeClient,
  connection: Pick<AccountConnection, 'wb'>,
  owner: string,
): Promise<NetworkReading> {
  const lastAddresses = arrayOrEmpty(recordOrEmpty(connection.wb)['sol']).filter((one) => typeof one === 'string');
  const [coin, accounts] = await Promise.all([
    callSolana(nodes, 'getBalance', [owner, { commitment: COMMITMENT }], isNonNegativeNumeric),
    fetchTokenAccounts(nodes, owner, lastAddresses),
  ]);
  const tokens = accounts.flatMap(({ pubkey, account }) => {
    const { mint, tokenAmount } = ['data', 'parsed', 'info'].reduce(
      (outer, key) => recordOrEmpty(outer[key]),
      recordOrEmpty(account),
    );
    const code = TOKENS_BY_MINT.get(getFirstNonEmptyText(mint));
    const { amount, decimals } = recordOrEmpty(tokenAmount);
    return code ? [{ pubkey, balance: [code, convertFromSmallestUnits(amount, decimals)] as const }] : [];
  });
  return {
    balances: [['SOL', convertFromSmallestUnits(coin, DECIMALS)], ...tokens.map(({ balance }) => balance)],
    commit: (into) => void (into.wb = { sol: tokens.map(({ pubkey }) => pubkey) }),
  };
}
