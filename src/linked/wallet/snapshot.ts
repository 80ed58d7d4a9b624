/**
 * Reads the balances and transactions of a public wallet address. No key is needed, so every device of the user can do
 * this.
 */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { findChain, type ChainId, normalizeAddress, isValidAddress } from '../connection/chains';
import type { LinkedAccountSnapshot } from '../connection/types';
import { type NetworkReading, createHoldingsFromBalances } from './balances';
import { readUtxoAddress } from './esplora';
import { readEvmAddress } from './evm';
import { type BlockchainNodeClient, createBlockchainNodeClient } from './node-client';
import { readSolanaAddress } from './solana';
import { readTonAddress } from './ton';
import { readTronAddress } from './tron';

type WalletConnection = Pick<AccountConnection, 'chain' | 'addr' | 'wtx' | 'wb'>;

/**
 * Reads the balances of a wallet address and, where the network allows it, the transactions after `since`. If
 * `isWholeHistory` is set, `since` is ignored.
 */
export async function fetchWalletSnapshot(
  connection: WalletConnection | null,
  at: EpochMilliseconds,
  isWholeHistory = false,
  since: EpochMilliseconds = 0,
  nodeClient?: BlockchainNodeClient,
): Promise<LinkedAccountSnapshot> {
  const network = findChain(connection?.chain);
  if (connection?.addr && !network) throw new Error(T('Эта сеть пока не поддерживается'));
  if (!connection || !network || !isValidAddress(network.id, connection.addr))
    throw new Error(T('Неверный адрес кошелька'));
  const address = normalizeAddress(connection.addr);
  const nodes = nodeClient ?? (await createBlockchainNodeClient());
  const readers: Record<ChainId, () => Promise<NetworkReading>> = {
    btc: () => readUtxoAddress(nodes, connection, { id: 'btc', address, at, deep: isWholeHistory, since }),
    ltc: () => readUtxoAddress(nodes, connection, { id: 'ltc', address, at, deep: isWholeHistory, since }),
    evm: () => readEvmAddress(nodes, connection, address),
    tron: () => readTronAddress(nodes, address),
    sol: () => readSolanaAddress(nodes, connection, address),
    ton: () => readTonAddress(nodes, connection, address),
  };
  const { balances, moves = [], commit } = await readers[network.id]();
  const read = { at, holdings: createHoldingsFromBalances(balances), trades: [], moves, commit };
  // If a network only returns balances, the history begins now.
  return isWholeHistory
    ? { ...read, deep: isWholeHistory, movesOk: true, from: Math.min(at, ...moves.map(({ ts }) => ts)) }
    : read;
}
