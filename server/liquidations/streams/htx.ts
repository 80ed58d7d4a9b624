import { gunzipSync } from 'node:zlib';
import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { figure, parseFrame, parseContract, parseSide, type LiquidationStream } from './stream';

const UNPACKED_BYTES = 1024 * 1024;

export const htx: LiquidationStream = {
  ex: 'htx',
  address: 'wss://api.hbdm.com/linear-swap-notification',
  subscribe: () => [{ op: 'sub', cid: '1', topic: 'public.*.liquidation_orders' }],
  read(frame) {
    const message = parseFrame(gunzipSync(frame, { maxOutputLength: UNPACKED_BYTES }));
    if (valueAtPath(message, 'op') === 'ping') return { reply: { op: 'pong', ts: valueAtPath(message, 'ts') } };
    if (valueAtPath(message, 'err-code')) return { refused: `refused: ${text(valueAtPath(message, 'err-code'))}` };
    const rows = arrayOrEmpty(valueAtPath(message, 'data')).map((row) => ({
      ...parseContract(valueAtPath(row, 'contract_code')),
      at: figure(valueAtPath(row, 'created_at')),
      side: parseSide(valueAtPath(row, 'direction'), 'sell', 'buy'),
      usd: figure(valueAtPath(row, 'trade_turnover')),
      price: figure(valueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
