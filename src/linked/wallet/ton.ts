import type { AccountLink } from '../../diary/types';
import { recordOrEmpty } from '../../foundation/type-guards';
import { totals } from '../link/coins';
import { toNumberMap, toRows, toText } from '../link/parse-fields';
import { type CoinBalance, type NetworkReading, isNumericText, fromSmallestUnits } from './balances';
import { anyOf, createNodeError, type NodeClient } from './node-client';

const DECIMALS = 9;

/** Tokens by the symbol that the node reports. */
const JETTONS = new Map([
  ['USD₮', 'USDT'],
  ...['USDT', 'NOT', 'DOGS', 'HMSTR', 'CATI'].map((code) => [code, code] as const),
]);

function coin(nodes: NodeClient, address: string): Promise<unknown> {
  const primary = anyOf(nodes.of('ton'), async (node) => {
    const { balance } = recordOrEmpty(await nodes.get(`${node}/v2/accounts/${address}`));
    if (!isNumericText(balance)) throw createNodeError('TON');
    return balance;
  });
  return primary.catch(() =>
    anyOf(nodes.of('tonReserve'), async (node) => {
      const { ok, result, error } = recordOrEmpty(
        await nodes.get(`${node}/api/v2/getAddressBalance?address=${address}`),
      );
      if (ok !== true || !isNumericText(result)) throw createNodeError('TON', error);
      return result;
    }),
  );
}

/** Any token can use any symbol, so only tokens that the node has verified count. */
function tokens(nodes: NodeClient, address: string): Promise<Map<string, number>> {
  return anyOf(nodes.of('ton'), async (node) => {
    const { balances } = recordOrEmpty(await nodes.get(`${node}/v2/accounts/${address}/jettons`));
    if (!Array.isArray(balances)) throw createNodeError('TON');
    const known = toRows(balances).flatMap(({ balance, jetton }): CoinBalance[] => {
      const { symbol, decimals, verification } = recordOrEmpty(jetton);
      const code = JETTONS.get(toText(symbol));
      return code && toText(verification, 'whitelist') === 'whitelist'
        ? [[code, fromSmallestUnits(balance, decimals)]]
        : [];
    });
    return totals(known);
  });
}

export async function tonSnap(
  nodes: NodeClient,
  link: Pick<AccountLink, 'wb'>,
  address: string,
): Promise<NetworkReading> {
  const encoded = encodeURIComponent(address);
  const [amount, held] = await Promise.all([
    coin(nodes, encoded),
    tokens(nodes, encoded).catch(() => toNumberMap(recordOrEmpty(link.wb)['ton'])),
  ]);
  return {
    balances: [['TON', fromSmallestUnits(amount, DECIMALS)], ...held],
    commit: (into) => void (into.wb = { ton: Object.fromEntries(held) }),
  };
}
