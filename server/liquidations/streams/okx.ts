import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { parseText } from '../../../src/market/exchanges/adapters/adapter';
import { createJsonBodyParser, requireNonEmptyRows } from '../../dataset-cache/data-source-reader';
import {
  type FuturesContracts,
  toNumberOrNaN,
  parseStreamMessage,
  parseFuturesContractName,
  type ParsedLiquidation,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

const CONTRACTS_URL = 'https://www.okx.com/api/v5/public/instruments?instType=SWAP';

function parseContracts(response: unknown): FuturesContracts {
  return new Map(
    requireNonEmptyRows(arrayOrEmpty(valueAtPath(response, 'data'))).map((row) => [
      parseText(valueAtPath(row, 'instId')),
      { size: toNumberOrNaN(valueAtPath(row, 'ctVal')), inverse: valueAtPath(row, 'ctType') === 'inverse' },
    ]),
  );
}

function parseLiquidations(entry: unknown, contracts: FuturesContracts): ParsedLiquidation[] {
  const name = parseFuturesContractName(valueAtPath(entry, 'instId'));
  const { size = NaN, inverse } = contracts.get(name.pair) ?? {};
  return arrayOrEmpty(valueAtPath(entry, 'details')).map((row) => {
    const price = toNumberOrNaN(valueAtPath(row, 'bkPx'));
    const usd = toNumberOrNaN(valueAtPath(row, 'sz')) * size * (inverse ? 1 : price);
    return {
      ...name,
      at: toNumberOrNaN(valueAtPath(row, 'ts')),
      side: parsePositionSide(valueAtPath(row, 'side'), 'sell', 'buy'),
      usd,
      price,
    };
  });
}

export const okxStream: LiquidationStream = {
  ex: 'okx',
  address: 'wss://ws.okx.com:8443/ws/v5/public',
  contracts: (reader) => reader.fetchNow(CONTRACTS_URL, createJsonBodyParser(parseContracts)),
  subscribe: () => [{ op: 'subscribe', args: [{ channel: 'liquidation-orders', instType: 'SWAP' }] }],
  ping: () => 'ping',
  read(frame, contracts) {
    const message = parseStreamMessage(frame);
    if (valueAtPath(message, 'event') === 'error')
      return { refused: `refused: ${parseText(valueAtPath(message, 'code'))}` };
    return { rows: arrayOrEmpty(valueAtPath(message, 'data')).flatMap((entry) => parseLiquidations(entry, contracts)) };
  },
};
