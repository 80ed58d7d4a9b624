/*
 * Subscribes to Bitget's liquidations with a single message that names no contract, and turns its
 * updates into rows. `read` handles refusals first, then drops whatever isn't an update, so only
 * new liquidations reach the mapping.
 */
import { getValueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { parseText } from '../../../src/market/exchanges/adapters/adapter';
import {
  toNumberOrNaN,
  parseStreamMessage,
  parseCoinAndContractName,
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
    if (getValueAtPath(message, 'event') === 'error')
      return { refused: `refused: ${parseText(getValueAtPath(message, 'code'))}` };
    // Other messages are snapshots, which repeat earlier liquidations.
    if (getValueAtPath(message, 'action') !== 'update') return {};
    // Here `buy` stands for a long position, because the side is that of the position and not of
    // the closing order. `amount` is taken as dollars, so 600 at a price of 200 stays 600.
    const rows = arrayOrEmpty(getValueAtPath(message, 'data')).map((row) => ({
      ...parseCoinAndContractName(getValueAtPath(row, 'symbol')),
      at: toNumberOrNaN(getValueAtPath(row, 'ts')),
      side: parsePositionSide(getValueAtPath(row, 'side'), 'buy', 'sell'),
      usd: toNumberOrNaN(getValueAtPath(row, 'amount')),
      price: toNumberOrNaN(getValueAtPath(row, 'price')),
    }));
    return { rows };
  },
};
