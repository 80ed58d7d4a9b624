import { expect, test } from 'vitest';
import type { ExchangeAccountError } from '../connection/errors';
import { parseTradeResponse } from './trade-result';

const order = (code: string, own: object) => ({ code, data: [own] });

test.each<[ex: string, status: number, answer: unknown, outcome: string]>([
  ['okx', 200, order('0', { sCode: '0', ordId: '12' }), 'taken 12'],
  ['okx', 200, order('0', { sCode: '51008' }), 'okx51008'],
  ['okx', 401, { code: '50113' }, 'okx50113'],
  ['okx', 200, order('1', { sCode: '51149', sMsg: 'Order timed out' }), 'unknown'],
  ['okx', 400, { code: '50004' }, 'unknown'],
  ['okx', 200, {}, 'unknown'],
  ['okx', 200, order('1', { sCode: '50026' }), 'unknown'],
  ['binance', 400, { code: -1000, msg: 'An unknown error occurred while processing the request.' }, 'unknown'],
  ['binance', 200, { orderId: 34 }, 'taken 34'],
  ['binance', 400, { code: -2011 }, 'binance-2011'],
  ['binance', 200, { success: false }, 'binance'],
  ['binance', 408, { code: -1007 }, 'unknown'],
  ['okx', 408, { message: 'Request Timeout' }, 'unknown'],
  ['binance', 503, { code: -1008 }, 'unknown'],
  ['binance', 200, null, 'unknown'],
  ['another exchange', 200, { orderId: 34 }, 'unknown'],
])('an order to %s with the response %i %j ends as: %s', (ex, status, answer, outcome) => {
  function judged(): string {
    try {
      const result = parseTradeResponse(ex, status, answer);
      return `taken ${result.ok && result.id}`;
    } catch (error) {
      return (error as ExchangeAccountError).code;
    }
  }
  expect(judged()).toBe(outcome);
});
