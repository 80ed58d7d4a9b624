import { at, listOr } from '../../../src/foundation/untrusted';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { figure, messageOf, named, sideOf, type Stream } from './stream';

export const bitget: Stream = {
  ex: 'bitget',
  address: 'wss://ws.bitget.com/v3/ws/public',
  subscribe: () => [{ op: 'subscribe', args: [{ instType: 'usdt-futures', topic: 'liquidation' }] }],
  ping: () => 'ping',
  read(frame) {
    const message = messageOf(frame);
    if (at(message, 'event') === 'error') return { refused: `refused: ${text(at(message, 'code'))}` };
    // A snapshot repeats what may have been heard before.
    if (at(message, 'action') !== 'update') return {};
    const rows = listOr(at(message, 'data')).map((row) => ({
      ...named(at(row, 'symbol')),
      at: figure(at(row, 'ts')),
      side: sideOf(at(row, 'side'), 'buy', 'sell'),
      usd: figure(at(row, 'amount')),
      price: figure(at(row, 'price')),
    }));
    return { rows };
  },
};
