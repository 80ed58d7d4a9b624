import { valueAtPath, listOr } from '../../../src/foundation/untrusted';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { figure, messageOf, parseContract, sideOf, type Stream } from './stream';

export const bitget: Stream = {
  ex: 'bitget',
  address: 'wss://ws.bitget.com/v3/ws/public',
  subscribe: () => [{ op: 'subscribe', args: [{ instType: 'usdt-futures', topic: 'liquidation' }] }],
  ping: () => 'ping',
  read(frame) {
    const message = messageOf(frame);
    if (valueAtPath(message, 'event') === 'error') return { refused: `refused: ${text(valueAtPath(message, 'code'))}` };
    // A snapshot repeats what may have been heard before.
    if (valueAtPath(message, 'action') !== 'update') return {};
    const rows = listOr(valueAtPath(message, 'data')).map((row) => ({
      ...parseContract(valueAtPath(row, 'symbol')),
      at: figure(valueAtPath(row, 'ts')),
      side: sideOf(valueAtPath(row, 'side'), 'buy', 'sell'),
      usd: figure(valueAtPath(row, 'amount')),
      price: figure(valueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
