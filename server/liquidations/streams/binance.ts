import { valueAtPath } from '../../../src/foundation/type-guards';
import { figure, parseFrame, parseContract, parseSide, type LiquidationStream } from './stream';

export const binance: LiquidationStream = {
  ex: 'binance',
  address: 'wss://fstream.binance.com/market/ws/!forceOrder@arr',
  read(frame) {
    const message = parseFrame(frame);
    const order = valueAtPath(message, 'o') ?? valueAtPath(message, 'data', 'o');
    const contract = parseContract(valueAtPath(order, 's'));
    // Contracts that are settled in coins are ignored, because their size is in another unit.
    if (/USD_/.test(contract.pair)) return {};
    const price = figure(valueAtPath(order, 'ap'));
    const side = parseSide(valueAtPath(order, 'S'), 'SELL', 'BUY');
    return {
      rows: [
        { ...contract, at: figure(valueAtPath(order, 'T')), side, usd: figure(valueAtPath(order, 'z')) * price, price },
      ],
    };
  },
};
