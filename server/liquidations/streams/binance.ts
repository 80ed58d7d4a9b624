import { valueAtPath } from '../../../src/foundation/type-guards';
import {
  toNumberOrNaN,
  parseStreamMessage,
  parseFuturesContractName,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

export const binanceStream: LiquidationStream = {
  ex: 'binance',
  address: 'wss://fstream.binance.com/market/ws/!forceOrder@arr',
  read(frame) {
    const message = parseStreamMessage(frame);
    const order = valueAtPath(message, 'o') ?? valueAtPath(message, 'data', 'o');
    const contract = parseFuturesContractName(valueAtPath(order, 's'));
    // Contracts that are settled in coins are ignored, because their size is in another unit.
    if (/USD_/.test(contract.pair)) return {};
    const price = toNumberOrNaN(valueAtPath(order, 'ap'));
    const side = parsePositionSide(valueAtPath(order, 'S'), 'SELL', 'BUY');
    return {
      rows: [
        {
          ...contract,
          at: toNumberOrNaN(valueAtPath(order, 'T')),
          side,
          usd: toNumberOrNaN(valueAtPath(order, 'z')) * price,
          price,
        },
      ],
    };
  },
};
