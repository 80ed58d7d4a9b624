import { DATA_SOURCE_HOSTS } from '../../../foundation/network/hosts';
import { getValueAtPath } from '../../../foundation/type-guards';
import { getFixedTimeframeLengthMs } from '../../bars/intervals';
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
  const last = parseNumber(getValueAtPath(row, 'last'));
  const change = parseNumber(getValueAtPath(row, 'change_percentage'));
  return last === null || change === null || change <= -100 ? null : last / (1 + change / 100);
}

export function createGateAdapter(fetchJson: FetchJson): ExchangeAdapter {
  const get = createExchangeFetchers(fetchJson, DATA_SOURCE_HOSTS.gate);
  return {
    iv,
    max: 1000,
    back,

    async ticker(symbol) {
      const row = getValueAtPath(await get.ticker('/api/v4/spot/tickers', { currency_pair: symbol }), 0);
      return createTicker(
        NAME,
        symbol,
        getValueAtPath(row, 'last'),
        calculateOpen(row),
        getValueAtPath(row, 'base_volume'),
      );
    },

    async klines(symbol, tf, from, to) {
      const code = getIntervalCode(NAME, iv, tf);
      const oldest = Date.now() - back * (getFixedTimeframeLengthMs(tf) ?? 0);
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
          parseSecondsAsMs(getValueAtPath(row, 0)),
          getValueAtPath(row, 5),
          getValueAtPath(row, 3),
          getValueAtPath(row, 4),
          getValueAtPath(row, 2),
          getValueAtPath(row, 6),
        ]),
      );
    },

    async symbols() {
      return requireList(NAME, await get.list('/api/v4/spot/tickers')).map((row) => ({
        sym: parseText(getValueAtPath(row, 'currency_pair')),
        p: parsePriceIfTraded(getValueAtPath(row, 'last'), getValueAtPath(row, 'base_volume')),
        open: calculateOpen(row),
      }));
    },
  };
}
