/**
 * Simulates the networks whose nodes use JSON-RPC. Errors have status 200, and the responses of a batch aren't in the
 * order of its requests.
 */
import { recordOrEmpty } from '../../../src/foundation/type-guards';
import { isValidAddress } from '../../../src/linked/connection/chains';
import { parseJson, type ResponseRow, getFirstNonEmptyText } from '../../../src/linked/connection/parse-fields';
import type { EvmNetwork } from '../../../src/linked/wallet/evm-networks';
import { createJsonResponse, type SimulatedService } from '../service';
import { calculateBalanceInSmallestUnits, holdsToken } from './holdings';

/** Runs a method with its first parameter. Returns undefined for an unknown method or invalid parameters. */
type RunMethod = (method: unknown, first: unknown, now: number) => unknown;

/**
 * Wraps `run` in the JSON-RPC envelope, for one request or a batch. Only undefined becomes an
 * error, so `run` can return zero or `0x` as a proper result.
 */
function createRpcNode(run: RunMethod): SimulatedService {
  return ({ body, now }) => {
    const respond = ({ id, method, params }: ResponseRow) => {
      const result = run(method, Array.isArray(params) ? params[0] : undefined, now);
      return {
        jsonrpc: '2.0',
        id,
        ...(result === undefined ? { error: { code: -32602, message: 'Invalid params' } } : { result }),
      };
    };
    const request = parseJson(body);
    // A batch with the ids 1, 2 and 3 is answered as 3, 2, 1. A client that pairs responses by
    // position instead of `id` would therefore mix up balances.
    return createJsonResponse(
      Array.isArray(request) ? request.map(recordOrEmpty).map(respond).toReversed() : respond(recordOrEmpty(request)),
    );
  };
}

export function createEvmNode({ id, coin, tokens }: EvmNetwork): SimulatedService {
  return createRpcNode((method, first, now) => {
    // The network's `id` is part of the key, so one address has a separate balance on each
    // network. Lower case makes every spelling of an address lead to the same balance.
    if (method === 'eth_getBalance')
      return isValidAddress('evm', first)
        ? `0x${calculateBalanceInSmallestUnits(`${id}/${getFirstNonEmptyText(first).toLowerCase()}`, coin, 18, now).toString(16)}`
        : undefined;
    if (method !== 'eth_call') return undefined;
    const { to, data } = recordOrEmpty(first);
    // The comparison is exact, so `to` has to be spelled as in the network's list. A contract that
    // isn't listed gets empty data, not an error.
    const token = tokens.find(([, contract]) => contract === to);
    if (!token) return '0x';
    // `pricedAs` is the code used to calculate the amount, and it is the token's own code unless
    // the list names another. Whether the wallet holds the token still depends on `code`.
    const [code, contract, decimals, pricedAs = code] = token;
    // An address argument is padded on the left to 64 hexadecimal digits, so the last 40 digits of
    // the call data are the owner.
    const owner = `${contract}/${getFirstNonEmptyText(data).slice(-40)}`;
    // Contracts return numbers as words of 32 bytes, hence the 64 digits: 255 becomes 62 zeros
    // followed by `ff`. A token that isn't held gives a word of zeros.
    return `0x${(holdsToken(owner, code) ? calculateBalanceInSmallestUnits(owner, pricedAs, decimals, now) : 0n).toString(16).padStart(64, '0')}`;
  });
}

/**
 * The tokens of each Solana wallet: address, symbol and decimals. The last one is a fake that the owner never bought.
 */
const MINTS = [
  ['EPjFWdd5AufqSSqeM2qN1xzybapC8G4wEGGkZwyTDt1v', 'USDC', 6],
  ['4k3Dyjzvzp8eMZWUXbBCjEvwSkkk59S5iCNLY3QrkX6R', 'RAY', 6],
  ['DezXAZ8z7PnrnRJjz3wXBoRgixCa6xjnB7YaB1pPB263', 'BONK', 5],
  ['FreeAirdrop11111111111111111111111111111111', 'USDT', 9],
] as const;

export const solana: SimulatedService = createRpcNode((method, first, now) => {
  const address = getFirstNonEmptyText(first);
  // Slots advance every 400 ms, so a time of 1,000,000 ms falls into slot 2,500.
  const context = { slot: Math.floor(now / 400) };
  if (!isValidAddress('sol', address)) return undefined;
  if (method === 'getBalance')
    return { context, value: Number(calculateBalanceInSmallestUnits(address, 'SOL', 9, now)) };
  if (method !== 'getTokenAccountsByOwner') return undefined;
  const value = MINTS.map(([mint, code, decimals]) => {
    const info = {
      mint,
      owner: address,
      tokenAmount: { amount: String(calculateBalanceInSmallestUnits(address, code, decimals, now)), decimals },
    };
    return { account: { data: { program: 'spl-token', parsed: { type: 'account', info } } } };
  });
  return { context, value };
});
