/*
 * Turns Binance's liquidation orders into dollar amounts. The address already names the stream, so
 * there is neither a subscription nor a table of contract sizes, and `read` finds everything in
 * the message itself.
 */
import { getValueAtPath } from '../../../src/foundation/type-guards';
import {
  toNumberOrNaN,
  parseStreamMessage,
  parseCoinAndContractName,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

export const binanceStream: LiquidationStream = {
  ex: 'binance',
  address: 'wss://fstream.binance.com/market/ws/!forceOrder@arr',
  read(frame) {
    const message = parseStreamMessage(frame);
    // The order is either at the top level or wrapped in `data`.
    const order = getValueAtPath(message, 'o') ?? getValueAtPath(message, 'data', 'o');
    const contract = parseCoinAndContractName(getValueAtPath(order, 's'));
    // Contracts that are settled in coins are ignored, because their size is in another unit.
    if (/USD_/.test(contract.pair)) return {};
    const price = toNumberOrNaN(getValueAtPath(order, 'ap'));
    // The side is that of the closing order, so SELL means a long position.
    const side = parsePositionSide(getValueAtPath(order, 'S'), 'SELL', 'BUY');
    return {
      rows: [
        {
          ...contract,
          at: toNumberOrNaN(getValueAtPath(order, 'T')),
          side,
          usd: toNumberOrNaN(getValueAtPath(order, 'z')) * price,
          price,
        },
      ],
    };
  },
};
