/*
 * Loads the sizes of OKX's swap contracts, subscribes to the liquidations of all of them with one
 * message and converts contracts to dollars. `read` looks up each contract in the map from
 * `contracts`, so that map must be loaded before amounts can be calculated.
 */
import { getValueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { parseText } from '../../../src/market/exchanges/adapters/adapter';
import { createJsonBodyParser, requireNonEmptyRows } from '../../dataset-cache/data-source-reader';
import {
  type FuturesContracts,
  toNumberOrNaN,
  parseStreamMessage,
  parseCoinAndContractName,
  type ParsedLiquidation,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

const CONTRACTS_URL = 'https://www.okx.com/api/v5/public/instruments?instType=SWAP';

function parseContracts(response: unknown): FuturesContracts {
  return new Map(
    requireNonEmptyRows(arrayOrEmpty(getValueAtPath(response, 'data'))).map((row) => [
      parseText(getValueAtPath(row, 'instId')),
      { size: toNumberOrNaN(getValueAtPath(row, 'ctVal')), inverse: getValueAtPath(row, 'ctType') === 'inverse' },
    ]),
  );
}

/**
 * An entry names one contract and can hold several liquidations in `details`, which share its name
 * and size. If the contract isn't in the map, the size is NaN and so is each amount.
 */
function parseLiquidations(entry: unknown, contracts: FuturesContracts): ParsedLiquidation[] {
  const name = parseCoinAndContractName(getValueAtPath(entry, 'instId'));
  const { size = NaN, inverse } = contracts.get(name.pair) ?? {};
  return arrayOrEmpty(getValueAtPath(entry, 'details')).map((row) => {
    const price = toNumberOrNaN(getValueAtPath(row, 'bkPx'));
    // An inverse contract is sized in dollars, so the price is left out: 60 * 10 = 600. Otherwise
    // the size is in coins: 30 * 0.1 * 200 = 600.
    const usd = toNumberOrNaN(getValueAtPath(row, 'sz')) * size * (inverse ? 1 : price);
    return {
      ...name,
      at: toNumberOrNaN(getValueAtPath(row, 'ts')),
      side: parsePositionSide(getValueAtPath(row, 'side'), 'sell', 'buy'),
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
    if (getValueAtPath(message, 'event') === 'error')
      return { refused: `refused: ${parseText(getValueAtPath(message, 'code'))}` };
    // Messages without `data`, such as the answer to a ping, give an empty list of rows.
    return {
      rows: arrayOrEmpty(getValueAtPath(message, 'data')).flatMap((entry) => parseLiquidations(entry, contracts)),
    };
  },
};
