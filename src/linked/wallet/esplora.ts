/** Reads the balance and the confirmed transactions of Bitcoin and Litecoin addresses. */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import {
  parseNumberOrZero,
  type ResponseRow,
  parseResponseRowsOrEmpty,
  getFirstNonEmptyText,
} from '../connection/parse-fields';
import type { AccountTransfer } from '../connection/types';
import { type NetworkReading, isNonNegativeNumeric } from './balances';
import { tryBlockchainNodesInTurn, createNodeError, type BlockchainNodeClient } from './node-client';

const UNITS_PER_COIN = 1e8;
const PAGE = 25;
/**
 * The maximum number of pages of transactions that are read, with 25 transactions each. Older transactions are combined
 * into an opening balance.
 */
const MAX_PAGES = 40;

function getBlockTime({ status }: ResponseRow): EpochMilliseconds {
  return 1000 * parseNumberOrZero(recordOrEmpty(status)['block_time']);
}

/**
 * Returns what a transaction adds to or takes from an address, as a deposit or withdrawal. Change that returns to the
 * address isn't counted. Null if the balance stays the same or the transaction isn't confirmed yet.
 */
export function parseTransactionAsTransfer(
  transaction: unknown,
  address: string,
  code: string,
): AccountTransfer | null {
  const tx = recordOrEmpty(transaction);
  const inputs = parseResponseRowsOrEmpty(tx['vin']).map(({ prevout }) => recordOrEmpty(prevout));
  const isOwn = (output: ResponseRow): boolean => output['scriptpubkey_address'] === address;
  const own = (outputs: ResponseRow[]): number => sum(outputs.filter(isOwn), ({ value }) => parseNumberOrZero(value));
  const net = own(parseResponseRowsOrEmpty(tx['vout'])) - own(inputs);
  const move = { id: getFirstNonEmptyText(tx['txid']), ts: getBlockTime(tx), code };
  if (!net || !move.ts) return null;
  if (net > 0) return { ...move, kind: 'in', qty: net / UNITS_PER_COIN, fee: 0 };
  const paid = parseNumberOrZero(tx['fee']);
  const fee = inputs.every(isOwn) && paid > 0 && paid <= -net ? paid : 0;
  return { ...move, kind: 'out', qty: (-net - fee) / UNITS_PER_COIN, fee: fee / UNITS_PER_COIN };
}

/** Fetches the confirmed transactions after `oldest`, newest first and at most a thousand. 0 means no time limit. */
async function fetchTransactions(
  nodes: BlockchainNodeClient,
  path: string,
  oldest: EpochMilliseconds,
): Promise<ResponseRow[]> {
  const taken: ResponseRow[] = [];
  for (let read = 0, after = ''; read < MAX_PAGES; read++) {
    const page = parseResponseRowsOrEmpty(await nodes.get(`${path}/txs/chain${after}`));
    const confirmed = page.filter(({ status }) => recordOrEmpty(status)['confirmed'] === true);
    const met = confirmed.findIndex((tx) => oldest > 0 && getBlockTime(tx) <= oldest);
    taken.push(...(met < 0 ? confirmed : confirmed.slice(0, met)));
    if (met >= 0 || page.length < PAGE) break;
    after = `/${encodeURIComponent(getFirstNonEmptyText(page.at(-1)?.['txid']))}`;
  }
  return taken;
}

export interface UtxoReadingOptions {
  id: 'btc' | 'ltc';
  address: string;
  at: EpochMilliseconds;
  deep: boolean;
  since: EpochMilliseconds;
}

export async function readUtxoAddress(
  nodes: BlockchainNodeClient,
  connection: Pick<AccountConnection, 'wtx'>,
  { id, address, at, deep, since }: UtxoReadingOptions,
): Promise<NetworkReading> {
  const code = id.toUpperCase();
  const { path, stats } = await tryBlockchainNodesInTurn(nodes.getNodes(id), async (node) => {
    const url = `${node}/address/${address}`;
    const chainStats = recordOrEmpty(await nodes.get(url))['chain_stats'];
    if (
      !isRecord(chainStats) ||
      !isNonNegativeNumeric(chainStats['funded_txo_sum']) ||
      !isNonNegativeNumeric(chainStats['spent_txo_sum'])
    )
      throw createNodeError('');
    return { path: url, stats: chainStats };
  });
  const count = parseNumberOrZero(stats['tx_count']);
  const transactions = deep || connection.wtx !== count ? await fetchTransactions(nodes, path, deep ? 0 : since) : [];
  const moves = transactions.flatMap((tx) => parseTransactionAsTransfer(tx, address, code) ?? []);
  return {
    balances: [
      [code, (parseNumberOrZero(stats['funded_txo_sum']) - parseNumberOrZero(stats['spent_txo_sum'])) / UNITS_PER_COIN],
    ],
    // The time of a block may be ahead of the clock. Such a transaction is dated to now, because the next reading won't
    // return it again.
    moves: moves.map((move) => ({ ...move, ts: Math.min(move.ts, at) })).toReversed(),
    commit: (into) => void (into.wtx = count),
  };
}
