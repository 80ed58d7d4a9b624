import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { figure, parseFrame, parseContract, parseSide, type LiquidationStream } from './stream';

export const bitget: LiquidationStream = {
  ex: 'bitget',
  address: 'wss://ws.bitget.com/v3/ws/public',
  subscribe: () => [{ op: 'subscribe', args: [{ instType: 'usdt-futures', topic: 'liquidation' }] }],
  ping: () => 'ping',
  read(frame) {
    const message = parseFrame(frame);
    if (valueAtPath(message, 'event') === 'error') return { refused: `refused: ${text(valueAtPath(message, 'code'))}` };
    // Other messages are snapshots, which repeat earlier liquidations.
    if (valueAtPath(message, 'action') !== 'update') return {};
    const rows = arrayOrEmpty(valueAtPath(message, 'data')).map((row) => ({
      ...parseContract(valueAtPath(row, 'symbol')),
      at: figure(valueAtPath(row, 'ts')),
      side: parseSide(valueAtPath(row, 'side'), 'buy', 'sell'),
      usd: figure(valueAtPath(row, 'amount')),
      price: figure(valueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
