import { expect, it } from 'vitest';
import { isExchangePossiblyOpen, findLastStartedTradingSession } from './opening-hours';

it.each([
  ['NASDAQ:AAPL', '2026-07-06T14:00Z', '2026-07-06', 'in summer an hour earlier', true],
  ['NASDAQ:AAPL', '2026-01-06T14:00Z', '2026-01-05', 'than in winter', false],
  ['NYSE:KO', '2026-02-16T18:00Z', '2026-02-13', 'on a holiday', false],
  ['LSE:SHEL', '2026-04-06T12:00Z', '2026-04-02', 'over Easter', false],
  ['MOEX:SBER', '2026-10-07T04:00Z', '2026-10-07', 'before ten in the morning', true],
  ['MOEX:SBER', '2027-01-07T09:00Z', '2027-01-06', 'at Christmas', false],
  ['MOEX:SBER', '2026-10-10T08:00Z', '2026-10-12', 'on a Saturday that counts to Monday', true],
  ['MOEX:SBER', '2026-10-10T18:00Z', '2026-10-12', 'on the evening of one', false],
  ['MOEX:SBER', '2024-10-12T08:00Z', '2024-10-11', 'on a Saturday of earlier years', false],
  ['ASX:BHP', '2026-01-11T23:30Z', '2026-01-12', 'on a Monday that is none in Greenwich yet', true],
  ['NZX:AIR', '2026-01-11T21:30Z', '2026-01-12', 'thirteen hours ahead', true],
  ['TADAWUL:2222', '2026-01-11T09:00Z', '2026-01-11', 'where Sunday is a working day', true],
  ['TVC:GOLD', '2026-01-12T00:30Z', '2026-01-12', 'whose Monday begins on Sunday evening', true],
  ['TVC:NI225', '2026-01-12T00:30Z', undefined, 'whose hours nobody knows here', true],
])('the last trading session of %s at %s was that of %s: %s', (ticker, time, date, _why, isOpen) => {
  const moment = Date.parse(time);
  expect([findLastStartedTradingSession(ticker, moment)?.date, isExchangePossiblyOpen(ticker, moment)]).toEqual([
    date,
    isOpen,
  ]);
});
