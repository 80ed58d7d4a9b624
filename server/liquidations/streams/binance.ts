import { valueAtPath } from '../../../src/foundation/untrusted';
import { figure, messageOf, parseContract, sideOf, type Stream } from './stream';

export const binance: Stream = {
  ex: 'binance',
  address: 'wss://fstream.binance.com/market/ws/!forceOrder@arr',
  read(frame) {
    const message = messageOf(frame);
    const order = valueAtPath(message, 'o') ?? valueAtPath(message, 'data', 'o');
    const contract = parseContract(valueAtPath(order, 's'));
    // Contracts that are settled in coins count their size in another way.
    if (/USD_/.test(contract.pair)) return {};
    const price = figure(valueAtPath(order, 'ap'));
    const side = sideOf(valueAtPath(order, 'S'), 'SELL', 'BUY');
    return {
      rows: [
        { ...contract, at: figure(valueAtPath(order, 'T')), side, usd: figure(valueAtPath(order, 'z')) * price, price },
      ],
    };
  },
};
