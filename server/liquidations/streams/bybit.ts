/*
 * Collects the names of Bybit's traded contracts page by page, subscribes to them in groups and
 * reads liquidations from the messages. `subscribe` can only build its topics from contract names,
 * which is why `contracts` has to load them although `read` needs no contract sizes.
 */
import { getValueAtPath, arrayOrEmpty } from '../../../src/foundation/type-guards';
import { parseText } from '../../../src/market/exchanges/adapters/adapter';
import { createJsonBodyParser, requireNonEmptyRows } from '../../dataset-cache/data-source-reader';
import {
  type FuturesContract,
  toNumberOrNaN,
  parseStreamMessage,
  parseCoinAndContractName,
  parsePositionSide,
  type LiquidationStream,
} from './liquidation-stream';

const CONTRACTS_URL = 'https://api.bybit.com/v5/market/instruments-info?category=linear&limit=1000';
/**
 * Ends the paging even if the exchange keeps returning a cursor.
 */
const MAX_PAGES = 5;
const TOPICS_PER_REQUEST = 10;

/**
 * Contracts with another status are dropped, so a page can have no names and still lead to a next
 * one.
 */
function parseContracts(response: unknown) {
  const traded = arrayOrEmpty(getValueAtPath(response, 'result', 'list')).filter(
    (row) => getValueAtPath(row, 'status') === 'Trading',
  );
  return {
    names: traded.map((row) => parseText(getValueAtPath(row, 'symbol'))),
    next: parseText(getValueAtPath(response, 'result', 'nextPageCursor')),
  };
}

export const bybitStream: LiquidationStream = {
  ex: 'bybit',
  address: 'wss://stream.bybit.com/v5/public/linear',
  async contracts(reader) {
    const found: string[] = [];
    for (let page = 0, url = CONTRACTS_URL; page < MAX_PAGES; page++) {
      const { names, next } = await reader.fetchNow(url, createJsonBodyParser(parseContracts));
      found.push(...names);
      if (!next) break;
      // The cursor is already URL-encoded.
      url = `${CONTRACTS_URL}&cursor=${next}`;
    }
    // Emptiness is checked for all pages together, not for each one. The size is 1 because
    // quantities are already in coins.
    return new Map(requireNonEmptyRows(found).map((name): [string, FuturesContract] => [name, { size: 1 }]));
  },
  isSubscribedPerContract: true,
  // 25 names become three messages with 10, 10 and 5 topics.
  subscribe: (names) =>
    Array.from({ length: Math.ceil(names.length / TOPICS_PER_REQUEST) }, (_, part) => ({
      op: 'subscribe',
      args: names
        .slice(part * TOPICS_PER_REQUEST, (part + 1) * TOPICS_PER_REQUEST)
        .map((name) => `allLiquidation.${name}`),
    })),
  ping: () => ({ op: 'ping' }),
  // A failed subscription is ignored, because it only concerns ten of several hundred contracts.
  read: (frame) => ({
    rows: arrayOrEmpty(getValueAtPath(parseStreamMessage(frame), 'data')).map((row) => {
      const price = toNumberOrNaN(getValueAtPath(row, 'p'));
      // `Buy` means a long position here. A `v` of 3 at a price of 200 gives 600 dollars.
      const side = parsePositionSide(getValueAtPath(row, 'S'), 'Buy', 'Sell');
      return {
        ...parseCoinAndContractName(getValueAtPath(row, 's')),
        at: toNumberOrNaN(getValueAtPath(row, 'T')),
        side,
        usd: toNumberOrNaN(getValueAtPath(row, 'v')) * price,
        price,
      };
    }),
  }),
};
