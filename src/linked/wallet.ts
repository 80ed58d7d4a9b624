/** Public wallet addresses: their networks and forms, and the reading of one. */
import { QZ } from '../foundation/qz';
import { chain, getChainCategory, chainName, CHAINS, detect, hasHistory, norm, short, valid } from './link/chains';
import { txMove } from './wallet/esplora';
import { snapshot } from './wallet/snapshot';

export const wallet = {
  CHAINS,
  chain,
  chainName,
  catOf: getChainCategory,
  hasHistory,
  norm,
  valid,
  detect,
  short,
  txMove,
  snapshot,
};

QZ.wallet = wallet;
