/**
 * Functions for public wallet addresses: their networks, their formats, and reading their balances and transactions.
 */
import { QZ } from '../foundation/qz';
import {
  chain,
  getCategoryNameForChain,
  chainName,
  CHAINS,
  detect,
  hasHistory,
  norm,
  short,
  valid,
} from './connection/chains';
import { txMove } from './wallet/esplora';
import { snapshot } from './wallet/snapshot';

export const wallet = {
  CHAINS,
  chain,
  chainName,
  catOf: getCategoryNameForChain,
  hasHistory,
  norm,
  valid,
  detect,
  short,
  txMove,
  snapshot,
};

QZ.wallet = wallet;
