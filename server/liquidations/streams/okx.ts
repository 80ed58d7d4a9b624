import { at, listOr } from '../../../src/foundation/untrusted';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { fromJson, someOf } from '../../gathering/asking';
import { type Contracts, figure, messageOf, named, type Row, sideOf, type Stream } from './stream';

const CONTRACTS = 'https://www.okx.com/api/v5/public/instruments?instType=SWAP';

function readContracts(answer: unknown): Contracts {
  return new Map(
    someOf(listOr(at(answer, 'data'))).map((row) => [
      text(at(row, 'instId')),
      { size: figure(at(row, 'ctVal')), inverse: at(row, 'ctType') === 'inverse' },
    ]),
  );
}

function rowsOf(entry: unknown, contracts: Contracts): Row[] {
  const name = named(at(entry, 'instId'));
  const { size = NaN, inverse } = contracts.get(name.pair) ?? {};
  return listOr(at(entry, 'details')).map((row) => {
    const price = figure(at(row, 'bkPx'));
    const usd = figure(at(row, 'sz')) * size * (inverse ? 1 : price);
    return { ...name, at: figure(at(row, 'ts')), side: sideOf(at(row, 'side'), 'sell', 'buy'), usd, price };
  });
}

export const okx: Stream = {
  ex: 'okx',
  address: 'wss://ws.okx.com:8443/ws/v5/public',
  contracts: (ask) => ask.now(CONTRACTS, fromJson(readContracts)),
  subscribe: () => [{ op: 'subscribe', args: [{ channel: 'liquidation-orders', instType: 'SWAP' }] }],
  ping: () => 'ping',
  read(frame, contracts) {
    const message = messageOf(frame);
    if (at(message, 'event') === 'error') return { refused: `refused: ${text(at(message, 'code'))}` };
    return { rows: listOr(at(message, 'data')).flatMap((entry) => rowsOf(entry, contracts)) };
  },
};
