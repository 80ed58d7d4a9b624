import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { net } from '../../foundation/net';
import { cb } from './cb';
import { cbr } from './cbr';

const request = vi.spyOn(net, 'request');
const json = vi.spyOn(net, 'json');

const SERIES = `<?xml version="1.0" encoding="windows-1251"?><ValCurs ID="R01235" DateRange1="01.01.2024" DateRange2="06.01.2024" name="x">
<Record Date="06.01.2024" Id="R01235"><Nominal>10</Nominal><Value>1 897,50</Value><VunitRate>189.75</VunitRate></Record>
<Record Date="05.01.2024" Id="R01235"><Nominal>1</Nominal><Value>90,5</Value></Record>
<Record Date="04.01.2024" Id="R01235"><Nominal>1</Nominal></Record></ValCurs>`;
const MIRROR = {
  Date: '2024-01-05T11:30:00+03:00',
  PreviousDate: '2024-01-04T11:30:00+03:00',
  Valute: { USD: { CharCode: 'USD', Nominal: 1, Value: 90.5, Previous: 90.25 } },
};

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2024, 0, 5, 12) });
  json.mockResolvedValue(MIRROR);
  request.mockResolvedValue({ status: 200, text: SERIES });
});
afterEach(() => {
  vi.useRealTimers();
});

test('the daily exchange rates are sorted from the oldest, each for one dollar', async () => {
  const days = [
    { d: '2024-01-05', v: 90.5 },
    { d: '2024-01-06', v: 189.75 },
  ];
  expect(await cbr.dynamic('2024-01-01', '2024-01-06')).toEqual(days);
  expect(request.mock.lastCall?.[1]).toContain('date_req1=01/01/2024&date_req2=06/01/2024&VAL_NM_RQ=R01235');
  expect(await cb.history('RUB', '2024-01-01', '2024-01-06')).toEqual(days);
  expect(await cbr.quote()).toEqual({
    v: 189.75,
    date: '2024-01-06',
    prev: 90.5,
    prevDate: '2024-01-05',
    hist: days,
    src: 'cbr',
    ts: Date.now(),
  });
});

test('the mirror is used when the bank fails, and the bank’s error is reported when both fail', async () => {
  request.mockResolvedValue({ status: 503, text: '' });
  expect(await cbr.quote()).toEqual({
    v: 90.5,
    date: '2024-01-05',
    prev: 90.25,
    prevDate: '2024-01-04',
    hist: null,
    src: 'mirror',
    ts: Date.now(),
  });
  json.mockRejectedValue(new Error('mirror'));
  await expect(cbr.quote()).rejects.toThrow('ЦБ РФ: HTTP 503');
  request.mockResolvedValue({ status: 200, text: '<ValCurs></ValCurs>' });
  await expect(cbr.quote()).rejects.toThrow('ЦБ РФ не вернул курс');
});

test('the rate of a single day comes from the mirror, and a missing rate is an error', async () => {
  expect(await cb.today('RUB')).toEqual({ value: 90.5, date: '2024-01-05', ts: Date.now(), src: 'cbr' });
  expect(await cb.onDate('RUB', '2023-12-30')).toEqual({ value: 90.5, date: '2023-12-30', src: 'cbr' });
  expect(json.mock.lastCall?.[0]).toContain('/archive/2023/12/30/daily_json.js');
  json.mockResolvedValue({ Valute: {} });
  await expect(cbr.onDate('2023-12-30')).rejects.toThrow('ЦБ РФ не вернул курс');
});

test('on a Sunday Saturday’s exchange rate is used', async () => {
  json.mockRejectedValue(new Error('HTTP 404'));
  expect(await cb.onDate('RUB', '2024-01-07')).toEqual({ value: 189.75, date: '2024-01-06', src: 'cbr' });
  expect(await cb.onDate('RUB', '2024-01-05')).toEqual({ value: 90.5, date: '2024-01-05', src: 'cbr' });
  request.mockResolvedValue({ status: 503, text: '' });
  await expect(cb.onDate('RUB', '2024-01-07')).rejects.toThrow('HTTP 404');
});
