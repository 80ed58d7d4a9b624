import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { parseJsonWith, requireRows } from '../../gathering/source-reader';
import {
  type Contracts,
  figure,
  parseFrame,
  parseContract,
  type ParsedLiquidation,
  type LiquidationStream,
} from './stream';

const CONTRACTS = 'https://api.gateio.ws/api/v4/futures/usdt/contracts';
const CHANNEL = 'futures.public_liquidates';

function readContracts(response: unknown): Contracts {
  return new Map(
    requireRows(arrayOrEmpty(response)).map((row) => [
      text(valueAtPath(row, 'name')),
      { size: figure(valueAtPath(row, 'quanto_multiplier')) },
    ]),
  );
}

function rowOf(row: unknown, contracts: Contracts): ParsedLiquidation {
  const name = parseContract(valueAtPath(row, 'contract'));
  const [size, price] = [figure(valueAtPath(row, 'size')), figure(valueAtPath(row, 'price'))];
  const usd = Math.abs(size) * (contracts.get(name.pair)?.size ?? NaN) * price;
  // The sign is that of the order that closed the position. The exchange doesn't document this; it was observed in the
  // stream.
  return { ...name, at: figure(valueAtPath(row, 'time')), side: size < 0 ? 'long' : 'short', usd, price };
}

const seconds = () => Math.floor(Date.now() / 1000);

export const gate: LiquidationStream = {
  ex: 'gate',
  address: 'wss://fx-ws.gateio.ws/v4/ws/usdt',
  // Without this header, sizes are rounded to whole contracts.
  headers: { 'X-Gate-Size-Decimal': '1' },
  contracts: (reader) => reader.now(CONTRACTS, parseJsonWith(readContracts)),
  subscribe: () => [{ time: seconds(), channel: CHANNEL, event: 'subscribe', payload: ['!all'] }],
  ping: () => ({ time: seconds(), channel: 'futures.ping' }),
  read(frame, contracts) {
    const message = parseFrame(frame);
    if (valueAtPath(message, 'channel') !== CHANNEL) return {};
    if (valueAtPath(message, 'error')) return { refused: `refused: ${text(valueAtPath(message, 'error', 'code'))}` };
    if (valueAtPath(message, 'event') !== 'update') return {};
    return { rows: [valueAtPath(message, 'result')].flat().map((row) => rowOf(row, contracts)) };
  },
};
