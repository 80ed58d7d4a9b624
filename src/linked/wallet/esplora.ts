/** Bitcoin and Litecoin: the balance and the confirmed transactions of an address. */
import type { ApiLink, Ms } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { isRecord, recordOr } from '../../foundation/untrusted';
import { numberOf, type Row, rowsOf, textOf } from '../link/fields';
import type { AccountMove } from '../link/types';
import { type NetworkReading, isFigure } from './balances';
import { anyOf, nodeError, type Nodes } from './nodes';

const COIN = 1e8;
const PAGE = 25;
/** What lies beyond a thousand transactions becomes the balance before the history. */
const MAX_PAGES = 40;

function momentOf({ status }: Row): Ms {
  return 1000 * numberOf(recordOr(status)['block_time']);
}

/** What comes back to the address as change is no move. Null for a transaction that leaves its balance as it was. */
export function txMove(transaction: unknown, address: string, code: string): AccountMove | null {
  const tx = recordOr(transaction);
  const inputs = rowsOf(tx['vin']).map(({ prevout }) => recordOr(prevout));
  const isOwn = (output: Row): boolean => output['scriptpubkey_address'] === address;
  const own = (outputs: Row[]): number => sum(outputs.filter(isOwn), ({ value }) => numberOf(value));
  const net = own(rowsOf(tx['vout'])) - own(inputs);
  const move = { id: textOf(tx['txid']), ts: momentOf(tx), code };
  if (!net || !move.ts) return null;
  if (net > 0) return { ...move, kind: 'in', qty: net / COIN, fee: 0 };
  const paid = numberOf(tx['fee']);
  const fee = inputs.every(isOwn) && paid > 0 && paid <= -net ? paid : 0;
  return { ...move, kind: 'out', qty: (-net - fee) / COIN, fee: fee / COIN };
}

/** The newest first, down to a moment. */
async function esploraTxs(nodes: Nodes, path: string, stop: Ms): Promise<Row[]> {
  const taken: Row[] = [];
  for (let read = 0, after = ''; read < MAX_PAGES; read++) {
    const page = rowsOf(await nodes.get(`${path}/txs/chain${after}`));
    const confirmed = page.filter(({ status }) => recordOr(status)['confirmed'] === true);
    const met = confirmed.findIndex((tx) => stop > 0 && momentOf(tx) <= stop);
    taken.push(...(met < 0 ? confirmed : confirmed.slice(0, met)));
    if (met >= 0 || page.length < PAGE) break;
    after = `/${encodeURIComponent(textOf(page.at(-1)?.['txid']))}`;
  }
  return taken;
}

export interface UtxoReading {
  id: 'btc' | 'ltc';
  address: string;
  at: Ms;
  deep: boolean;
  since: Ms;
}

export async function utxoSnap(
  nodes: Nodes,
  link: Pick<ApiLink, 'wtx'>,
  { id, address, at, deep, since }: UtxoReading,
): Promise<NetworkReading> {
  const code = id.toUpperCase();
  const { path, stats } = await anyOf(nodes.of(id), async (node) => {
    const asked = `${node}/address/${address}`;
    const told = recordOr(await nodes.get(asked))['chain_stats'];
    if (!isRecord(told) || !isFigure(told['funded_txo_sum']) || !isFigure(told['spent_txo_sum'])) throw nodeError('');
    return { path: asked, stats: told };
  });
  const count = numberOf(stats['tx_count']);
  const transactions = deep || link.wtx !== count ? await esploraTxs(nodes, path, deep ? 0 : since) : [];
  const moves = transactions.flatMap((tx) => txMove(tx, address, code) ?? []);
  return {
    balances: [[code, (numberOf(stats['funded_txo_sum']) - numberOf(stats['spent_txo_sum'])) / COIN]],
    // A block's time may be ahead of the clock. The count passes its transaction, so it is taken now.
    moves: moves.map((move) => ({ ...move, ts: Math.min(move.ts, at) })).toReversed(),
    commit: (into) => void (into.wtx = count),
  };
}
