/** The networks whose nodes speak JSON-RPC: a failure comes with status 200, and a batch in any order. */
import { recordOr } from '../../../src/foundation/untrusted';
import { valid } from '../../../src/linked/link/chains';
import { parsed, type Row, textOf } from '../../../src/linked/link/fields';
import type { EvmNetwork } from '../../../src/linked/wallet/evm-tokens';
import { json, type Service } from '../service';
import { balance, holds } from './holdings';

/** Undefined when the parameters are wrong. */
type Method = (method: unknown, first: unknown, now: number) => unknown;

function node(run: Method): Service {
  return ({ body, now }) => {
    const one = ({ id, method, params }: Row) => {
      const result = run(method, Array.isArray(params) ? params[0] : undefined, now);
      return {
        jsonrpc: '2.0',
        id,
        ...(result === undefined ? { error: { code: -32602, message: 'Invalid params' } } : { result }),
      };
    };
    const asked = parsed(body);
    return json(Array.isArray(asked) ? asked.map(recordOr).map(one).toReversed() : one(recordOr(asked)));
  };
}

export function evm({ id, coin, tokens }: EvmNetwork): Service {
  return node((method, first, now) => {
    if (method === 'eth_getBalance')
      return valid('evm', first)
        ? `0x${balance(`${id}/${textOf(first).toLowerCase()}`, coin, 18, now).toString(16)}`
        : undefined;
    if (method !== 'eth_call') return undefined;
    const { to, data } = recordOr(first);
    const token = tokens.find(([, contract]) => contract === to);
    if (!token) return '0x';
    const [code, contract, decimals, pricedAs = code] = token;
    const owner = `${contract}/${textOf(data).slice(-40)}`;
    return `0x${(holds(owner, code) ? balance(owner, pricedAs, decimals, now) : 0n).toString(16).padStart(64, '0')}`;
  });
}

/** The last one is a token that nobody asked for. */
const MINTS = [
  ['EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v', 'USDC', 6],
  ['4k3Dyjzvzp8eMZWUXbBCjEvwSkkk59S5iCNLY3QrkX6R', 'RAY', 6],
  ['DezXAZ8z7PnrnRJjz3wXBoRgixCa6xjnB7YaB1pPB263', 'BONK', 5],
  ['FreeAirdrop11111111111111111111111111111111', 'USDT', 9],
] as const;

export const solana: Service = node((method, first, now) => {
  const address = textOf(first);
  const context = { slot: Math.floor(now / 400) };
  if (!valid('sol', address)) return undefined;
  if (method === 'getBalance') return { context, value: Number(balance(address, 'SOL', 9, now)) };
  if (method !== 'getTokenAccountsByOwner') return undefined;
  const value = MINTS.map(([mint, code, decimals]) => {
    const info = {
      mint,
      owner: address,
      tokenAmount: { amount: String(balance(address, code, decimals, now)), decimals },
    };
    return { account: { data: { program: 'spl-token', parsed: { type: 'account', info } } } };
  });
  return { context, value };
});
