import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { hashCanonicalJson, isEqualCanonicalJson } from './canonical-json';
import { countBackupContents, isBackupEmpty } from './backup-data';
import { hashBackup } from './fingerprint';
import { createTestBackup, doc, op } from './fixture';

/** Returns a value’s JSON text with sorted keys. This simple version checks the faster functions of the app. */
function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join()}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  const sorted = Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1));
  return `{${sorted.map(([key, inner]) => `${JSON.stringify(key)}:${canonical(inner)}`).join()}}`;
}

function hashed(text: string): string {
  let hash = 2_166_136_261n;
  for (let i = 0; i < text.length; i++) hash = ((hash ^ BigInt(text.charCodeAt(i))) * 16_777_619n) % 2n ** 32n;
  return `${text.length}:${hash.toString(36)}`;
}

test('the hash is that of the canonical JSON text, and values are equal if their canonical texts are', () => {
  expect(hashed('abc')).toBe('3:7aigaz');
  const awkward = JSON.parse('{"9":1,"10":[1e21,0.1],"__proto__":{"a":"\\ud800\\n\\"😀"},"Я":null}');
  const value = fc.jsonValue({ stringUnit: 'binary' }).map((one) => JSON.parse(JSON.stringify(one)) as unknown);
  fc.assert(
    fc.property(value, value, (a, b) => {
      expect(hashCanonicalJson(a)).toBe(hashed(canonical(a)));
      expect(isEqualCanonicalJson(a, JSON.parse(canonical(a)))).toBe(true);
      expect(isEqualCanonicalJson(a, b)).toBe(canonical(a) === canonical(b));
    }),
    {
      examples: [
        [awkward, {}],
        [{ a: 1 }, { a: 1, b: 1 }],
        [[], {}],
      ],
    },
  );
  expect(hashCanonicalJson({ a: undefined, b: 1 })).toBe(hashCanonicalJson({ b: 1 }));
});

const main = (more = {}) => doc('main', { ops: [op('a')], ...more });
const sum = (more = {}) => doc('sum', { settings: { pfKind: 'sum' }, sum: { members: ['main'], created: 1, ...more } });
/**
 * Returns the fingerprint of a backup with a linked portfolio, whose data was last read from its account at the time
 * `last`.
 */
function afterReading(last: number, more = {}): string {
  const api = { ex: 'okx', last, lastOk: last, n: last, marks: [[last, { BTC: 1 }]], bal: { BTC: 1 + last / 1e15 } };
  return hashBackup(
    createTestBackup(main(), doc('p1', { api, assets: [{ id: 'BTC', apiPx: { p: last, ts: last } }], ...more })),
  );
}

const usual = hashBackup(createTestBackup(main(), doc('p1'), sum()));

test.each([
  ['another portfolio is open', createTestBackup(sum(), doc('p1'), main()), true],
  [
    'a price update and a save',
    createTestBackup(main({ live: { ts: 5 }, updatedAt: 9, lastBackup: 9 }), doc('p1'), sum()),
    true,
  ],
  [
    'new live exchange rates',
    createTestBackup(main({ settings: { fxBest: {}, fxLive: {}, server: {} } }), doc('p1'), sum()),
    true,
  ],
  // A stored quote changes the fingerprint, because another portfolio may need it and the open portfolio may have no
  // closed day that contains it.
  ['a stored exchanger quote', createTestBackup(main({ settings: { heard: { '1': {} } } }), doc('p1'), sum()), false],
  [
    'a closed portfolio’s old alerts',
    createTestBackup(main(), doc('p1', { alerts: [{}], settings: { lang: 'de' } }), sum()),
    true,
  ],
  [
    'a combined portfolio was recomputed',
    createTestBackup(main(), doc('p1'), sum({ built: 7, info: [{}], missing: ['x'] })),
    true,
  ],
  ['the members of a combined portfolio', createTestBackup(main(), doc('p1'), sum({ members: ['p1'] })), false],
  ['an alert', createTestBackup(main({ alerts: [{ id: 'r' }] }), doc('p1'), sum()), false],
  ['a setting', createTestBackup(main({ settings: { lang: 'de' } }), doc('p1'), sum()), false],
  [
    'a closed portfolio’s name',
    createTestBackup(main(), doc('p1', { settings: { portfolioName: 'B' } }), sum()),
    false,
  ],
  ['a closed portfolio’s operation', createTestBackup(main(), doc('p1', { ops: [op('b')] }), sum()), false],
])('whether the fingerprint stays the same after this change: %s', (_, copy, stays) => {
  expect(hashBackup(copy) === usual).toBe(stays);
});

test('regular synchronisation with an exchange account changes the fingerprint once a day, or after a new operation', () => {
  expect(afterReading(9 * DAY + 5 * MINUTE)).toBe(afterReading(9 * DAY));
  expect(afterReading(10 * DAY)).not.toBe(afterReading(9 * DAY));
  expect(afterReading(9 * DAY, { ops: [op('b')] })).not.toBe(afterReading(9 * DAY));
});

test('a diary with only notes counts as empty, and a list of portfolios may contain plain documents', () => {
  expect(isBackupEmpty(createTestBackup(doc('main', { ops: [op('n', { type: 'note' })] })))).toBe(true);
  const bare = { db: doc('p1', { days: [{ d: '2026-03-01' }] }), portfolios: [main() as never] };
  expect(countBackupContents(bare)).toEqual({ days: 1, ops: 1, portfolios: 2 });
});
