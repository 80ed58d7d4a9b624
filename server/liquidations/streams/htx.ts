import { gunzipSync } from 'node:zlib';
import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { parseText } from '../../../src/market/exchanges/adapters/adapter';
import {
  toNumberOrNaN,
  parseStreamMessage,
  parseFuturesContractName,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

const MAX_MESSAGE_BYTES = 1024 * 1024;

export const htxStream: LiquidationStream = {
  ex: 'htx',
  address: 'wss://api.hbdm.com/linear-swap-notification',
  subscribe: () => [{ op: 'sub', cid: '1', topic: 'public.*.liquidation_orders' }],
  read(frame) {
    const message = parseStreamMessage(gunzipSync(frame, { maxOutputLength: MAX_MESSAGE_BYTES }));
    if (valueAtPath(message, 'op') === 'ping') return { reply: { op: 'pong', ts: valueAtPath(message, 'ts') } };
    if (valueAtPath(message, 'err-code')) return { refused: `refused: ${parseText(valueAtPath(message, 'err-code'))}` };
    const rows = arrayOrEmpty(valueAtPath(message, 'data')).map((row) => ({
      ...parseFuturesContractName(valueAtPath(row, 'contract_code')),
      at: toNumberOrNaN(valueAtPath(row, 'created_at')),
      side: parsePositionSide(valueAtPath(row, 'direction'), 'sell', 'buy'),
      usd: toNumberOrNaN(valueAtPath(row, 'trade_turnover')),
      price: toNumberOrNaN(valueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
