import type { AccountConnection } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { sleep } from '../../foundation/time/waiting';
import { recordOrEmpty } from '../../foundation/type-guards';
import { sumUnitsByCoinCode } from '../connection/coins';
import { parseNumbersOrZero, parseResponseRowsOrEmpty, getFirstNonEmptyText } from '../connection/parse-fields';
import { type CoinBalance, type NetworkReading, isNonNegativeNumeric, convertFromSmallestUnits } from './balances';
import { tryBlockchainNodesInTurn, createNodeError, type BlockchainNodeClient } from './node-client';

const DECIMALS = 9;
/** The node that knows the tokens accepts one request in four seconds. */
const REQUEST_INTERVAL_MS = 4500;

/** The codes of the supported tokens, by the symbol that the node reports. */
const TOKENS_BY_SYMBOL = new Map([
  ['USD₮', 'USDT'],
  ...['USDT', 'NOT', 'DOGS', 'HMSTR', 'CATI'].map((code) => [code, code] as const),
]);

/**
 * Repeats a reading once if it has failed quickly. A rate limit has probably refused it then, for example because the
 * wallet was just read to check its address. A web page can't always see the reason.
 */
async function retryAfterRateLimit<Result>(read: () => Promise<Result>): Promise<Result> {
  const began = Date.now();
  try {
    return await read();
  } catch (error) {
    if (isOlderThan(began, REQUEST_INTERVAL_MS)) throw error;
    await sleep(REQUEST_INTERVAL_MS);
    return read();
  }
}

function fetchCoinBalance(nodes: BlockchainNodeClient, address: string): Promise<unknown> {
  const primary = tryBlockchainNodesInTurn(nodes.getNodes('ton'), async (node) => {
    const { balance } = recordOrEmpty(await nodes.get(`${node}/v2/accounts/${address}`));
    if (!isNonNegativeNumeric(balance)) throw createNodeError('TON');
    return balance;
  });
  return primary.catch(() =>
    tryBlockchainNodesInTurn(nodes.getNodes('tonReserve'), async (node) => {
      const { ok, result, error } = recordOrEmpty(
        await nodes.get(`${node}/api/v2/getAddressBalance?address=${address}`),
      );
      if (ok !== true || !isNonNegativeNumeric(result)) throw createNodeError('TON', error);
      return result;
    }),
  );
}

/**
 * Fetches the balances of the supported tokens. Any token can use any symbol, so tokens that the node reports as
 * unverified are left out.
 */
function fetchTokenBalances(nodes: BlockchainNodeClient, address: string): Promise<Map<string, number>> {
  return tryBlockchainNodesInTurn(nodes.getNodes('ton'), async (node) => {
    const { balances } = recordOrEmpty(await nodes.get(`${node}/v2/accounts/${address}/jettons`));
    if (!Array.isArray(balances)) throw createNodeError('TON');
    const known = parseResponseRowsOrEmpty(balances).flatMap(({ balance, jetton }): CoinBalance[] => {
      const { symbol, decimals, verification } = recordOrEmpty(jetton);
      const code = TOKENS_BY_SYMBOL.get(getFirstNonEmptyText(symbol));
      return code && getFirstNonEmptyText(verification, 'whitelist') === 'whitelist'
        ? [[code, convertFromSmallestUnits(balance, decimals)]]
        : [];
    });
    return sumUnitsByCoinCode(known);
  });
}

export async function readTonAddress(
  nodes: BlockchainNodeClient,
  connection: Pick<AccountConnection, 'wb'>,
  address: string,
): Promise<NetworkReading> {
  const encoded = encodeURIComponent(address);
  // The tokens are read first, because only the coin has a reserve node.
  const read = await retryAfterRateLimit(() => fetchTokenBalances(nodes, encoded)).catch(() => null);
  const fetchCoin = () => fetchCoinBalance(nodes, encoded);
  // If even the repeated request for the tokens has failed, a rate limit isn't the reason.
  const coin = await (read ? retryAfterRateLimit(fetchCoin) : fetchCoin());
  const tokens = read ?? parseNumbersOrZero(recordOrEmpty(connection.wb)['ton']);
  return {
    balances: [['TON', convertFromSmallestUnits(coin, DECIMALS)], ...tokens],
    commit: (into) => void (into.wb = { ton: Object.fromEntries(tokens) }),
  };
}
