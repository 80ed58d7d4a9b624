import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { parseText } from '../../../src/market/exchanges/adapters/adapter';
import {
  toNumberOrNaN,
  parseStreamMessage,
  parseFuturesContractName,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

export const bitgetStream: LiquidationStream = {
  ex: 'bitget',
  address: 'wss://ws.bitget.com/v3/ws/public',
  subscribe: () => [{ op: 'subscribe', args: [{ instType: 'usdt-futures', topic: 'liquidation' }] }],
  ping: () => 'ping',
  read(frame) {
    const message = parseStreamMessage(frame);
    if (valueAtPath(message, 'event') === 'error')
      return { refused: `refused: ${parseText(valueAtPath(message, 'code'))}` };
    // Other messages are snapshots, which repeat earlier liquidations.
    if (valueAtPath(message, 'action') !== 'update') return {};
    const rows = arrayOrEmpty(valueAtPath(message, 'data')).map((row) => ({
      ...parseFuturesContractName(valueAtPath(row, 'symbol')),
      at: toNumberOrNaN(valueAtPath(row, 'ts')),
      side: parsePositionSide(valueAtPath(row, 'side'), 'buy', 'sell'),
      usd: toNumberOrNaN(valueAtPath(row, 'amount')),
      price: toNumberOrNaN(valueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
