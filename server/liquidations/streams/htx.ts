/*
 * Unpacks HTX's compressed messages, answers its pings and reads liquidations whose value is
 * already given in dollars. Every frame must be gzip data, also pings and errors.
 */
import { gunzipSync } from 'node:zlib';
import { getValueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { parseText } from '../../../src/market/exchanges/adapters/adapter';
import {
  toNumberOrNaN,
  parseStreamMessage,
  parseCoinAndContractName,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

/**
 * Limits the unpacked size. `gunzipSync` throws if a frame exceeds it, so a small frame can't
 * expand until memory runs out.
 */
const MAX_MESSAGE_BYTES = 1024 * 1024;

export const htxStream: LiquidationStream = {
  ex: 'htx',
  address: 'wss://api.hbdm.com/linear-swap-notification',
  subscribe: () => [{ op: 'sub', cid: '1', topic: 'public.*.liquidation_orders' }],
  read(frame) {
    const message = parseStreamMessage(gunzipSync(frame, { maxOutputLength: MAX_MESSAGE_BYTES }));
    // The reply must repeat the timestamp of the ping.
    if (getValueAtPath(message, 'op') === 'ping') return { reply: { op: 'pong', ts: getValueAtPath(message, 'ts') } };
    // An `err-code` of 0 means success and is falsy, so such a confirmation continues and gives no
    // rows.
    if (getValueAtPath(message, 'err-code'))
      return { refused: `refused: ${parseText(getValueAtPath(message, 'err-code'))}` };
    const rows = arrayOrEmpty(getValueAtPath(message, 'data')).map((row) => ({
      ...parseCoinAndContractName(getValueAtPath(row, 'contract_code')),
      at: toNumberOrNaN(getValueAtPath(row, 'created_at')),
      side: parsePositionSide(getValueAtPath(row, 'direction'), 'sell', 'buy'),
      usd: toNumberOrNaN(getValueAtPath(row, 'trade_turnover')),
      price: toNumberOrNaN(getValueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
