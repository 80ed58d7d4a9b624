import { sum } from '../../foundation/lists';
import { recordOrEmpty } from '../../foundation/type-guards';
import { parseNumberOrZero, parseResponseRowsOrEmpty } from '../connection/parse-fields';
import { type CoinBalance, type NetworkReading, convertFromSmallestUnits } from './balances';
import { tryBlockchainNodesInTurn, createNodeError, type BlockchainNodeClient } from './node-client';

const DECIMALS = 6;

const TOKENS_BY_CONTRACT = new Map([
  ['TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t', 'USDT'],
  ['TEkxiTehnzSmSe2XqrBj4w32RUN966rdz8', 'USDC'],
]);

export function readTronAddress(nodes: BlockchainNodeClient, address: string): Promise<NetworkReading> {
  return tryBlockchainNodesInTurn(nodes.getNodes('tron'), async (node) => {
    const { success, data, error } = recordOrEmpty(await nodes.get(`${node}/v1/accounts/${address}`));
    if (success === false || !Array.isArray(data)) throw createNodeError('Tron', error);
    // An address that was never used has no account.
    const account = recordOrEmpty(data[0]);
    const sumField = (list: string, field: string): number =>
      sum(parseResponseRowsOrEmpty(account[list]), (row) => parseNumberOrZero(row[field]));
    const resource = recordOrEmpty(account['account_resource']);
    // Coins that are staked or being unstaked still belong to the owner, also if another account uses the energy or
    // bandwidth.
    const staked =
      sumField('frozenV2', 'amount') +
      sumField('unfrozenV2', 'unfreeze_amount') +
      sumField('frozen', 'frozen_balance') +
      sum(
        [
          recordOrEmpty(resource['frozen_balance_for_energy'])['frozen_balance'],
          resource['delegated_frozenV2_balance_for_energy'],
          resource['delegated_frozen_balance_for_energy'],
          account['delegated_frozenV2_balance_for_bandwidth'],
          account['delegated_frozen_balance_for_bandwidth'],
        ],
        parseNumberOrZero,
      );
    const tokens = parseResponseRowsOrEmpty(account['trc20']).flatMap((row) =>
      [...TOKENS_BY_CONTRACT].map(([contract, code]): CoinBalance => [
        code,
        convertFromSmallestUnits(row[contract], DECIMALS),
      ]),
    );
    return {
      balances: [
        ['TRX', convertFromSmallestUnits(parseNumberOrZero(account['balance']) + staked, DECIMALS)],
        ...tokens,
      ],
    };
  });
}
