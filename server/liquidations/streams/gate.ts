/*
 * Loads the size of each Gate contract, subscribes to the liquidations of all contracts at once
 * and converts the reported numbers of contracts to dollars. `read` depends on the map that
 * `contracts` returns, since messages give sizes in contracts and not in coins.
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
  type LiquidationStream,
} from './liquidation-stream';

const CONTRACTS_URL = 'https://api.gateio.ws/api/v4/futures/usdt/contracts';
const CHANNEL = 'futures.public_liquidates';

function parseContracts(response: unknown): FuturesContracts {
  return new Map(
    requireNonEmptyRows(arrayOrEmpty(response)).map((row) => [
      parseText(getValueAtPath(row, 'name')),
      { size: toNumberOrNaN(getValueAtPath(row, 'quanto_multiplier')) },
    ]),
  );
}

/**
 * Size -6 of a contract of 0.5 coins at a price of 200 gives 6 * 0.5 * 200 = 600 dollars, and the
 * minus sign makes it a long position. A contract that isn't in the map gives NaN instead of a
 * wrong amount.
 */
function parseLiquidation(row: unknown, contracts: FuturesContracts): ParsedLiquidation {
  const name = parseCoinAndContractName(getValueAtPath(row, 'contract'));
  const [size, price] = [toNumberOrNaN(getValueAtPath(row, 'size')), toNumberOrNaN(getValueAtPath(row, 'price'))];
  const usd = Math.abs(size) * (contracts.get(name.pair)?.size ?? NaN) * price;
  // The sign is that of the order that closed the position. The exchange doesn't document this; it was observed in the
  // stream.
  return { ...name, at: toNumberOrNaN(getValueAtPath(row, 'time')), side: size < 0 ? 'long' : 'short', usd, price };
}

const getUnixSeconds = () => Math.floor(Date.now() / 1000);

export const gateStream: LiquidationStream = {
  ex: 'gate',
  address: 'wss://fx-ws.gateio.ws/v4/ws/usdt',
  // Without this header, sizes are rounded to whole contracts.
  headers: { 'X-Gate-Size-Decimal': '1' },
  contracts: (reader) => reader.fetchNow(CONTRACTS_URL, createJsonBodyParser(parseContracts)),
  subscribe: () => [{ time: getUnixSeconds(), channel: CHANNEL, event: 'subscribe', payload: ['!all'] }],
  ping: () => ({ time: getUnixSeconds(), channel: 'futures.ping' }),
  read(frame, contracts) {
    const message = parseStreamMessage(frame);
    // The channel is checked before the error, so an error on another channel doesn't count as a
    // refusal.
    if (getValueAtPath(message, 'channel') !== CHANNEL) return {};
    if (getValueAtPath(message, 'error'))
      return { refused: `refused: ${parseText(getValueAtPath(message, 'error', 'code'))}` };
    // The confirmation of a subscription also has a `result`, which would otherwise be parsed as a
    // liquidation.
    if (getValueAtPath(message, 'event') !== 'update') return {};
    // `result` can be one liquidation or an array of them; `flat` turns both into a list.
    return { rows: [getValueAtPath(message, 'result')].flat().map((row) => parseLiquidation(row, contracts)) };
  },
};
