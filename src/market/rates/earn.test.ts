import { beforeEach, expect, test, vi } from 'vitest';
import { net } from '../../foundation/net';
import { earn, type EarnProduct } from './earn';

const request = vi.spyOn(net, 'request');

function body(value: unknown, status = 200): void {
  request.mockResolvedValue({ status, text: typeof value === 'string' ? value : JSON.stringify(value) });
}

beforeEach(() => {
  request.mockClear();
});

test('the list of staking products is parsed, cached, and still available after a failed request', async () => {
  body({
    code: 0,
    data: [
      {
        currency: 'usdt',
        financialProductList: [
          {
            financialId: 12,
            baseApr: '3.50001',
            subsidyApr: 1.25,
            investPeriodType: 'FLEXIBLE',
            minPledgeQuantity: '0',
            perPledgeMaxQuantity: 1000,
            memberType: 'EFTD',
          },
          { financialId: 'x', currency: 'BTC', financialType: 'FIXED', fixedInvestPeriodCount: '30', soldOut: true },
        ],
      },
      { currency: 'ETH' },
    ],
  });
  const list = await earn.mexc();
  expect(list).toEqual([
    {
      id: '12',
      cur: 'USDT',
      flex: true,
      days: 0,
      apr: 4.75,
      base: 3.50001,
      bonus: 1.25,
      min: null,
      max: 1000,
      newUser: true,
      soldOut: false,
    },
    {
      id: 'x',
      cur: 'BTC',
      flex: false,
      days: 30,
      apr: 0,
      base: 0,
      bonus: 0,
      min: null,
      max: null,
      newUser: false,
      soldOut: true,
    },
  ]);
  body('<html>Access denied</html>', 403);
  await expect(earn.mexc(true)).rejects.toThrow('HTTP 403');
  expect(await earn.mexc()).toBe(list);
  expect(request).toHaveBeenCalledTimes(2);
});

test.each([
  ['<html></html>', 200, 'Некорректный ответ сервера'],
  [{ code: 700, msg: 'Busy' }, 200, 'Busy'],
  [{ code: 0, data: {} }, 200, 'HTTP 200'],
  ['null', 200, 'HTTP 200'],
])('the response %j fails with its reason', async (answer, status, message) => {
  body(answer, status);
  await expect(earn.mexc(true)).rejects.toThrow(message);
});

function product(id: string, fields: Partial<EarnProduct>): EarnProduct {
  return {
    id,
    cur: 'NVDA',
    flex: true,
    days: 0,
    apr: 1,
    base: 1,
    bonus: 0,
    min: null,
    max: null,
    newUser: false,
    soldOut: false,
    ...fields,
  };
}

test('a coin’s staking products are listed with flexible ones first and sold-out ones last', () => {
  const list = [
    product('sold out', { soldOut: true }),
    product('60 days', { flex: false, days: 60, apr: 9 }),
    product('30 days', { flex: false, days: 30 }),
    product('new users', { newUser: true, apr: 20 }),
    product('low', { cur: 'NVDAON', apr: 0.5 }),
    product('high', { apr: 2 }),
    product('other', { cur: 'T' }),
  ];
  expect(earn.forCoin(list, 'nvdaon').map(({ id }) => id)).toEqual([
    'high',
    'low',
    'new users',
    '30 days',
    '60 days',
    'sold out',
  ]);
  expect(earn.forCoin(list, 'TON')).toEqual([]);
  expect(earn.forCoin([product('renamed', { cur: 'POL' })], 'MATIC')).toHaveLength(1);
});
