import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { parseJsonWith, requireRows } from '../../gathering/source-reader';
import {
  type Contracts,
  figure,
  parseFrame,
  parseContract,
  type ParsedLiquidation,
  parseSide,
  type LiquidationStream,
} from './stream';

const CONTRACTS = 'https://www.okx.com/api/v5/public/instruments?instType=SWAP';

function readContracts(response: unknown): Contracts {
  return new Map(
    requireRows(arrayOrEmpty(valueAtPath(response, 'data'))).map((row) => [
      text(valueAtPath(row, 'instId')),
      { size: figure(valueAtPath(row, 'ctVal')), inverse: valueAtPath(row, 'ctType') === 'inverse' },
    ]),
  );
}

function rowsOf(entry: unknown, contracts: Contracts): ParsedLiquidation[] {
  const name = parseContract(valueAtPath(entry, 'instId'));
  const { size = NaN, inverse } = contracts.get(name.pair) ?? {};
  return arrayOrEmpty(valueAtPath(entry, 'details')).map((row) => {
    const price = figure(valueAtPath(row, 'bkPx'));
    const usd = figure(valueAtPath(row, 'sz')) * size * (inverse ? 1 : price);
    return {
      ...name,
      at: figure(valueAtPath(row, 'ts')),
      side: parseSide(valueAtPath(row, 'side'), 'sell', 'buy'),
      usd,
      price,
    };
  });
}

export const okx: LiquidationStream = {
  ex: 'okx',
  address: 'wss://ws.okx.com:8443/ws/v5/public',
  contracts: (reader) => reader.now(CONTRACTS, parseJsonWith(readContracts)),
  subscribe: () => [{ op: 'subscribe', args: [{ channel: 'liquidation-orders', instType: 'SWAP' }] }],
  ping: () => 'ping',
  read(frame, contracts) {
    const message = parseFrame(frame);
    if (valueAtPath(message, 'event') === 'error') return { refused: `refused: ${text(valueAtPath(message, 'code'))}` };
    return { rows: arrayOrEmpty(valueAtPath(message, 'data')).flatMap((entry) => rowsOf(entry, contracts)) };
  },
};
