/** Simulates the REST APIs of Tron and TON. Each wallet also holds a worthless token that imitates a stablecoin. */
import { isValidAddress } from '../../../src/linked/connection/chains';
import { createJsonResponse, type SimulatedService } from '../service';
import { calculateBalanceInSmallestUnits } from './holdings';

/**
 * Answers only the path of a single account. Another path gives undefined, while an invalid
 * address gets a response with status 400.
 */
export const tron: SimulatedService = ({ path, now }) => {
  const address = /^\/v1\/accounts\/([^/]+)$/.exec(path)?.[1];
  if (!address) return undefined;
  if (!isValidAddress('tron', address))
    return createJsonResponse({ success: false, error: 'A valid account address is required.', statusCode: 400 }, 400);
  const all = Number(calculateBalanceInSmallestUnits(address, 'TRX', 6, now));
  // Rounding down keeps the stakes whole, and the free balance takes the remainder. With a total
  // of 1,003, each stake is 250 and the balance is 1,003 - 750 = 253, so the four parts still add
  // up to 1,003.
  const staked = Math.floor(all / 4);
  const account = {
    balance: all - 3 * staked,
    frozenV2: [{}, { type: 'ENERGY', amount: staked }, { type: 'TRON_POWER' }],
    // Staked coins whose bandwidth or energy another account uses.
    delegated_frozenV2_balance_for_bandwidth: staked,
    account_resource: { delegated_frozenV2_balance_for_energy: staked },
    trc20: [
      { TFreeUsdtAirdrop1111111111111111111: '8888880000' },
      { TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t: String(calculateBalanceInSmallestUnits(address, 'USDT', 6, now)) },
    ],
  };
  return createJsonResponse({ data: [account], success: true, meta: { at: now, page_size: 1 } });
};

export const ton: SimulatedService = ({ path, now }) => {
  // The second group is set only if the path ends in `/jettons`, and this decides between the list
  // of tokens and the balance of the coin. For other paths, the empty array leaves `address`
  // undefined.
  const [, address, tokens] = /^\/v2\/accounts\/([^/]+)(\/jettons)?$/.exec(path) ?? [];
  if (!address) return undefined;
  if (!isValidAddress('ton', address)) return createJsonResponse({ error: `can't decode address ${address}` }, 400);
  if (!tokens)
    return createJsonResponse({
      address,
      balance: Number(calculateBalanceInSmallestUnits(address, 'TON', 9, now)),
      status: 'active',
    });
  // `verification` is part of the owner's key because two of the tokens share the code USDT.
  // Without it, the imitation and the genuine token would be calculated from the same owner and
  // code.
  const jetton = (symbol: string, code: string, decimals: number, verification = 'whitelist') => ({
    balance: String(calculateBalanceInSmallestUnits(`${address}/${verification}`, code, decimals, now)),
    jetton: { symbol, decimals, verification },
  });
  return createJsonResponse({
    balances: [jetton('USD₮', 'USDT', 6), jetton('NOT', 'NOT', 9), jetton('USDT', 'USDT', 9, 'blacklist')],
  });
};

/**
 * Calculates the balance with the same arguments as `ton`, so both services agree on a wallet at
 * the same moment. Here the amount is text, whereas `ton` sends a number.
 */
export const tonReserve: SimulatedService = ({ path, query, now }) => {
  if (path !== '/api/v2/getAddressBalance') return undefined;
  const address = query.get('address') ?? '';
  if (!isValidAddress('ton', address))
    return createJsonResponse({ ok: false, error: 'Incorrect address', code: 416 }, 416);
  return createJsonResponse({ ok: true, result: String(calculateBalanceInSmallestUnits(address, 'TON', 9, now)) });
};
