/**
 * Functions for public wallet addresses: their networks, their formats, and reading their balances and transactions.
 */
import { QZ } from '../foundation/qz';
import {
  findChain,
  getCategoryNameForChain,
  getChainName,
  CHAINS,
  detectChain,
  hasChainHistory,
  normalizeAddress,
  shortenAddress,
  isValidAddress,
} from './connection/chains';
import { parseTransactionAsTransfer } from './wallet/esplora';
import { fetchWalletSnapshot } from './wallet/snapshot';

export const wallet = {
  CHAINS,
  chain: findChain,
  chainName: getChainName,
  catOf: getCategoryNameForChain,
  hasHistory: hasChainHistory,
  norm: normalizeAddress,
  valid: isValidAddress,
  detect: detectChain,
  short: shortenAddress,
  txMove: parseTransactionAsTransfer,
  snapshot: fetchWalletSnapshot,
};

QZ.wallet = wallet;
