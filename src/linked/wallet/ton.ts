import type { ApiLink } from '../../diary/types';
import { recordOr } from '../../foundation/untrusted';
import { totals } from '../link/coins';
import { numbersOf, rowsOf, textOf } from '../link/fields';
import { type Balance, type NetworkReading, isFigure, unitsOf } from './balances';
import { anyOf, nodeError, type Nodes } from './nodes';

const DECIMALS = 9;

/** By the symbol that the service reports. */
const JETTONS = new Map([
  ['USD₮', 'USDT'],
  ...['USDT', 'NOT', 'DOGS', 'HMSTR', 'CATI'].map((code) => [code, code] as const),
]);

function coin(nodes: Nodes, address: string): Promise<unknown> {
  const primary = anyOf(nodes.of('ton'), async (node) => {
    const { balance } = recordOr(await nodes.get(`${node}/v2/accounts/${address}`));
    if (!isFigure(balance)) throw nodeError('TON');
    return balance;
  });
  return primary.catch(() =>
    anyOf(nodes.of('tonReserve'), async (node) => {
      const { ok, result, error } = recordOr(await nodes.get(`${node}/api/v2/getAddressBalance?address=${address}`));
      if (ok !== true || !isFigure(result)) throw nodeError('TON', error);
      return result;
    }),
  );
}

/** Anybody may give a token any symbol: only those that the service vouches for count. */
function tokens(nodes: Nodes, address: string): Promise<Map<string, number>> {
  return anyOf(nodes.of('ton'), async (node) => {
    const { balances } = recordOr(await nodes.get(`${node}/v2/accounts/${address}/jettons`));
    if (!Array.isArray(balances)) throw nodeError('TON');
    const known = rowsOf(balances).flatMap(({ balance, jetton }): Balance[] => {
      const { symbol, decimals, verification } = recordOr(jetton);
      const code = JETTONS.get(textOf(symbol));
      return code && textOf(verification, 'whitelist') === 'whitelist' ? [[code, unitsOf(balance, decimals)]] : [];
    });
    return totals(known);
  });
}

export async function tonSnap(nodes: Nodes, link: Pick<ApiLink, 'wb'>, address: string): Promise<NetworkReading> {
  const encoded = encodeURIComponent(address);
  const [amount, held] = await Promise.all([
    coin(nodes, encoded),
    tokens(nodes, encoded).catch(() => numbersOf(recordOr(link.wb)['ton'])),
  ]);
  return {
    balances: [['TON', unitsOf(amount, DECIMALS)], ...held],
    commit: (into) => void (into.wb = { ton: Object.fromEntries(held) }),
  };
}
