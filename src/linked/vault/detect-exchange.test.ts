import { expect, test } from 'vitest';
import { detectExchangeOfKey } from './detect-exchange';

test.each([
  [{ key: ' ' }, { ex: null, why: 'empty' }],
  [{ key: '01234567-89ab-CDEF-0123-456789abcdef' }, { ex: 'okx', sure: true }],
  [{ key: 'abc-def' }, { ex: null, why: 'form' }],
  [{ key: 'a'.repeat(64) }, { ex: 'binance', sure: true }],
  [
    { key: 'a'.repeat(64), pass: 'x' },
    { ex: 'okx', sure: false },
  ],
  [{ key: 'a'.repeat(40), secret: 'A'.repeat(32) }, { ex: 'okx' }],
  [
    { key: 'a'.repeat(40), secret: 'a'.repeat(32) },
    { ex: 'binance', sure: false },
  ],
  [{ key: 'a'.repeat(15) }, { ex: null, why: 'form' }],
])('the key fields %j are recognised as %j', (fields, found) =>
  expect(detectExchangeOfKey(fields)).toMatchObject(found),
);
