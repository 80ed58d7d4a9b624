/** Simulates a public API for Bitcoin and Litecoin addresses. Transactions come in pages of 25. */
import { createHash } from 'node:crypto';
import { isValidAddress } from '../../../src/linked/connection/chains';
import { createJsonResponse, type SimulatedService } from '../service';
import { generateTransfers } from './holdings';

const PAGE = 25;
const FEE = 1400;

/**
 * The transactions of an address, newest first. A payment spends the whole balance and returns the change to the
 * address.
 */
function generateTransactions(address: string, code: string, now: number) {
  const output = (own: boolean, value: number) => ({ scriptpubkey_address: own ? address : 'somebody else', value });
  let held = 0;
  const all = generateTransfers(address, code, now).map(({ ts, units }) => {
    const value = Math.round(Math.abs(units) * 1e8);
    const spent = units > 0 ? output(false, value + FEE) : output(true, held);
    held += units > 0 ? value : -value - FEE;
    return {
      txid: createHash('sha256').update(`${address}/${ts}`).digest('hex'),
      vin: [{ prevout: spent }],
      vout: units > 0 ? [output(true, value)] : [output(false, value), output(true, held)],
      fee: FEE,
      status: { confirmed: true, block_time: Math.floor(ts / 1000) },
    };
  });
  return all.toReversed();
}

export function createEsploraNode(chain: 'btc' | 'ltc'): SimulatedService {
  return ({ path, now }) => {
    const [, address, listed, after] = /^\/address\/([^/]+)(\/txs\/chain)?(?:\/(\w+))?$/.exec(path) ?? [];
    if (!address) return undefined;
    if (!isValidAddress(chain, address)) return { status: 400, type: 'text/plain', body: 'Invalid Bitcoin address' };
    const all = generateTransactions(address, chain.toUpperCase(), now);
    const first = all.findIndex(({ txid }) => txid === after) + 1;
    if (listed) return createJsonResponse(all.slice(first, first + PAGE));
    const own = (outputs: { scriptpubkey_address: string; value: number }[]): number =>
      outputs.reduce((sum, output) => sum + (output.scriptpubkey_address === address ? output.value : 0), 0);
    const chain_stats = {
      funded_txo_sum: own(all.flatMap(({ vout }) => vout)),
      spent_txo_sum: own(all.flatMap(({ vin }) => vin.map(({ prevout }) => prevout))),
      tx_count: all.length,
    };
    return createJsonResponse({
      address,
      chain_stats,
      mempool_stats: { funded_txo_sum: 0, spent_txo_sum: 0, tx_count: 0 },
    });
  };
}
