import { HOSTS } from '../../../foundation/network/hosts';
import { valueAtPath } from '../../../foundation/type-guards';
import { getIntervalMs } from '../../bars/intervals';
import {
  type ExchangeAdapter,
  type FetchJson,
  parseCandles,
  getIntervalCode,
  parsePriceIfTraded,
  requireList,
  parseNumber,
  createExchangeFetchers,
  parseSecondsAsMs,
  parseText,
  createTicker,
} from './adapter';

const NAME = 'Gate';
const iv = { '1m': '1m', '5m': '5m', '15m': '15m', '30m': '30m', '1h': '1h', '4h': '4h', '1D': '1d', '1W': '7d' };
/** The number of past candles that can be requested. Gate refuses a request that reaches further back. */
const back = 9990;

function calculateOpen(row: unknown): number | null {
  const last = parseNumber(valueAtPath(row, 'last'));
  const change = parseNumber(valueAtPath(row, 'change_percentage'));
  return last === null || change === null || change <= -100 ? null : last / (1 + change / 100);
}

export function createGateAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, HOSTS.gate);
  return {
    iv,
    max: 1000,
    back,

    async ticker(symbol) {
      const row = valueAtPath(await get.ticker('/api/v4/spot/tickers', { currency_pair: symbol }), 0);
      return createTicker(NAME, symbol, valueAtPath(row, 'last'), calculateOpen(row), valueAtPath(row, 'base_volume'));
    },

    async klines(symbol, tf, from, to) {
      const code = getIntervalCode(NAME, iv, tf);
      const oldest = Date.now() - back * (getIntervalMs(tf) ?? 0);
      if (to <= oldest) return [];
      const query = {
        currency_pair: symbol,
        interval: code,
        from: Math.floor(Math.max(from, oldest) / 1000),
        to: Math.floor((to - 1) / 1000),
      };
      const answer = requireList(NAME, await get.candles('/api/v4/spot/candlesticks', query));
      return parseCandles(
        answer.map((row) => [
          parseSecondsAsMs(valueAtPath(row, 0)),
          valueAtPath(row, 5),
          valueAtPath(row, 3),
          valueAtPath(row, 4),
          valueAtPath(row, 2),
          valueAtPath(row, 6),
        ]),
      );
    },

    async symbols() {
      return requireList(NAME, await get.list('/api/v4/spot/tickers')).map((row) => ({
        sym: parseText(valueAtPath(row, 'currency_pair')),
        p: parsePriceIfTraded(valueAtPath(row, 'last'), valueAtPath(row, 'base_volume')),
        open: calculateOpen(row),
      }));
    },
  };
}
