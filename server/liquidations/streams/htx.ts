import { gunzipSync } from 'node:zlib';
import { at, listOr } from '../../../src/foundation/untrusted';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { figure, messageOf, named, sideOf, type Stream } from './stream';

const UNPACKED_BYTES = 1024 * 1024;

export const htx: Stream = {
  ex: 'htx',
  address: 'wss://api.hbdm.com/linear-swap-notification',
  subscribe: () => [{ op: 'sub', cid: '1', topic: 'public.*.liquidation_orders' }],
  read(frame) {
    const message = messageOf(gunzipSync(frame, { maxOutputLength: UNPACKED_BYTES }));
    if (at(message, 'op') === 'ping') return { reply: { op: 'pong', ts: at(message, 'ts') } };
    if (at(message, 'err-code')) return { refused: `refused: ${text(at(message, 'err-code'))}` };
    const rows = listOr(at(message, 'data')).map((row) => ({
      ...named(at(row, 'contract_code')),
      at: figure(at(row, 'created_at')),
      side: sideOf(at(row, 'direction'), 'sell', 'buy'),
      usd: figure(at(row, 'trade_turnover')),
      price: figure(at(row, 'price')),
    }));
    return { rows };
  },
};
