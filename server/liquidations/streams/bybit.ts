import { valueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { text } from '../../../src/market/exchanges/adapters/adapter';
import { parseJsonWith, requireRows } from '../../gathering/source-reader';
import { type Contract, figure, parseFrame, parseContract, parseSide, type LiquidationStream } from './stream';

const CONTRACTS = 'https://api.bybit.com/v5/market/instruments-info?category=linear&limit=1000';
const PAGES_AT_MOST = 5;
const TOPICS_AT_ONCE = 10;

function readContracts(response: unknown) {
  const traded = arrayOrEmpty(valueAtPath(response, 'result', 'list')).filter(
    (row) => valueAtPath(row, 'status') === 'Trading',
  );
  return {
    names: traded.map((row) => text(valueAtPath(row, 'symbol'))),
    next: text(valueAtPath(response, 'result', 'nextPageCursor')),
  };
}

export const bybit: LiquidationStream = {
  ex: 'bybit',
  address: 'wss://stream.bybit.com/v5/public/linear',
  async contracts(reader) {
    const found: string[] = [];
    for (let page = 0, url = CONTRACTS; page < PAGES_AT_MOST; page++) {
      const { names, next } = await reader.now(url, parseJsonWith(readContracts));
      found.push(...names);
      if (!next) break;
      // The cursor is already URL-encoded.
      url = `${CONTRACTS}&cursor=${next}`;
    }
    return new Map(requireRows(found).map((name): [string, Contract] => [name, { size: 1 }]));
  },
  isSubscribedPerContract: true,
  subscribe: (names) =>
    Array.from({ length: Math.ceil(names.length / TOPICS_AT_ONCE) }, (_, part) => ({
      op: 'subscribe',
      args: names.slice(part * TOPICS_AT_ONCE, (part + 1) * TOPICS_AT_ONCE).map((name) => `allLiquidation.${name}`),
    })),
  ping: () => ({ op: 'ping' }),
  // A failed subscription is ignored, because it only concerns ten of several hundred contracts.
  read: (frame) => ({
    rows: arrayOrEmpty(valueAtPath(parseFrame(frame), 'data')).map((row) => {
      const price = figure(valueAtPath(row, 'p'));
      const side = parseSide(valueAtPath(row, 'S'), 'Buy', 'Sell');
      return {
        ...parseContract(valueAtPath(row, 's')),
        at: figure(valueAtPath(row, 'T')),
        side,
        usd: figure(valueAtPath(row, 'v')) * price,
        price,
      };
    }),
  }),
};
