import { at } from '../../../src/foundation/untrusted';
import { figure, messageOf, named, sideOf, type Stream } from './stream';

export const binance: Stream = {
  ex: 'binance',
  address: 'wss://fstream.binance.com/market/ws/!forceOrder@arr',
  read(frame) {
    const message = messageOf(frame);
    const order = at(message, 'o') ?? at(message, 'data', 'o');
    const contract = named(at(order, 's'));
    // Contracts that are settled in coins count their size in another way.
    if (/USD_/.test(contract.pair)) return {};
    const price = figure(at(order, 'ap'));
    const side = sideOf(at(order, 'S'), 'SELL', 'BUY');
    return { rows: [{ ...contract, at: figure(at(order, 'T')), side, usd: figure(at(order, 'z')) * price, price }] };
  },
};
