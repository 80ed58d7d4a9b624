import { gunzipSync } from 'node:zlib';
import { valueAtPath, listOr } from '../../../src/foundation/untrusted';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { figure, messageOf, parseContract, sideOf, type Stream } from './stream';

const UNPACKED_BYTES = 1024 * 1024;

export const htx: Stream = {
  ex: 'htx',
  address: 'wss://api.hbdm.com/linear-swap-notification',
  subscribe: () => [{ op: 'sub', cid: '1', topic: 'public.*.liquidation_orders' }],
  read(frame) {
    const message = messageOf(gunzipSync(frame, { maxOutputLength: UNPACKED_BYTES }));
    if (valueAtPath(message, 'op') === 'ping') return { reply: { op: 'pong', ts: valueAtPath(message, 'ts') } };
    if (valueAtPath(message, 'err-code')) return { refused: `refused: ${text(valueAtPath(message, 'err-code'))}` };
    const rows = listOr(valueAtPath(message, 'data')).map((row) => ({
      ...parseContract(valueAtPath(row, 'contract_code')),
      at: figure(valueAtPath(row, 'created_at')),
      side: sideOf(valueAtPath(row, 'direction'), 'sell', 'buy'),
      usd: figure(valueAtPath(row, 'trade_turnover')),
      price: figure(valueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
