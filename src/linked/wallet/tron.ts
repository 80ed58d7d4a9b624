import { sum } from '../../foundation/lists';
import { recordOrEmpty } from '../../foundation/type-guards';
import { parseNumberOrZero, toRows } from '../link/parse-fields';
import { type CoinBalance, type NetworkReading, fromSmallestUnits } from './balances';
import { anyOf, createNodeError, type NodeClient } from './node-client';

const DECIMALS = 6;

const TRC20 = new Map([
  ['TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t', 'USDT'],
  ['TEkxiTehnzSmSe2XqrBj4w32RUN966rdz8', 'USDC'],
]);

export function tronSnap(nodes: NodeClient, address: string): Promise<NetworkReading> {
  return anyOf(nodes.of('tron'), async (node) => {
    const { success, data, error } = recordOrEmpty(await nodes.get(`${node}/v1/accounts/${address}`));
    if (success === false || !Array.isArray(data)) throw createNodeError('Tron', error);
    // An address that was never used has no account.
    const account = recordOrEmpty(data[0]);
    const sumField = (list: string, field: string): number =>
      sum(toRows(account[list]), (row) => parseNumberOrZero(row[field]));
    const forEnergy = recordOrEmpty(recordOrEmpty(account['account_resource'])['frozen_balance_for_energy'])[
      'frozen_balance'
    ];
    // Coins that are staked or being unstaked still belong to the owner.
    const staked =
      sumField('frozenV2', 'amount') +
      sumField('unfrozenV2', 'unfreeze_amount') +
      sumField('frozen', 'frozen_balance') +
      parseNumberOrZero(forEnergy);
    const tokens = toRows(account['trc20']).flatMap((row) =>
      [...TRC20].map(([contract, code]): CoinBalance => [code, fromSmallestUnits(row[contract], DECIMALS)]),
    );
    return {
      balances: [['TRX', fromSmallestUnits(parseNumberOrZero(account['balance']) + staked, DECIMALS)], ...tokens],
    };
  });
}
