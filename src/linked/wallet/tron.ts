import { sum } from '../../foundation/lists';
import { recordOr } from '../../foundation/untrusted';
import { numberOf, rowsOf } from '../link/fields';
import { type Balance, type NetworkReading, unitsOf } from './balances';
import { anyOf, nodeError, type Nodes } from './nodes';

const DECIMALS = 6;

const TRC20 = new Map([
  ['TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t', 'USDT'],
  ['TEkxiTehnzSmSe2XqrBj4w32RUN966rdz8', 'USDC'],
]);

export function tronSnap(nodes: Nodes, address: string): Promise<NetworkReading> {
  return anyOf(nodes.of('tron'), async (node) => {
    const { success, data, error } = recordOr(await nodes.get(`${node}/v1/accounts/${address}`));
    if (success === false || !Array.isArray(data)) throw nodeError('Tron', error);
    // An address that was never used has no account.
    const account = recordOr(data[0]);
    const all = (list: string, field: string): number => sum(rowsOf(account[list]), (row) => numberOf(row[field]));
    const forEnergy = recordOr(recordOr(account['account_resource'])['frozen_balance_for_energy'])['frozen_balance'];
    // Coins that are staked, or on their way back, are still the owner's.
    const staked =
      all('frozenV2', 'amount') +
      all('unfrozenV2', 'unfreeze_amount') +
      all('frozen', 'frozen_balance') +
      numberOf(forEnergy);
    const tokens = rowsOf(account['trc20']).flatMap((row) =>
      [...TRC20].map(([contract, code]): Balance => [code, unitsOf(row[contract], DECIMALS)]),
    );
    return { balances: [['TRX', unitsOf(numberOf(account['balance']) + staked, DECIMALS)], ...tokens] };
  });
}
