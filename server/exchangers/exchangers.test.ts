import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { HOUR, MINUTE } from '../../src/foundation/time/durations';
import { startDatasetTestServer } from '../dataset-cache/fixture';
import { exchangerQuoteRoutes } from './index';

const NOON = Date.UTC(2026, 11, 23, 12);

function createArchive(files: Record<string, string[]>): Uint8Array {
  return zipSync(Object.fromEntries(Object.entries(files).map(([name, rows]) => [name, strToU8(rows.join('\r\n'))])));
}

test('the best offer is that of a trusted exchanger, for USDT on its cheapest network', async () => {
  const { get, otherwise } = startDatasetTestServer(exchangerQuoteRoutes, NOON);
  const files = {
    'bm_cy.dat': [
      '10;1;Tether TRC20 (USDT);;840;0',
      '208;2;Tether BEP20 (USDT);;840;0',
      '42;3;Bank;;643;3',
      '43;4;Small;;643;2',
      '44;5;Cash;;643;5',
      '45;6;Unserved;;643;3',
      '46;7;Disputed;;643;3',
      '47;8;Unproven;;643;3',
    ],
    'bm_bcodes.dat': ['643;RUB', '840;USD'],
    'bm_exch.dat': ['1;Old;', '2;Older;', '3;New;'],
    'bm_rates.dat': [
      // The file has so many rows that it is read in several steps.
      ...Array.from({ length: 9000 }, () => '10;42;1;1;99;5;0.9000;1'),
      '42;208;1;82;1;5;0.6000;1',
      '42;208;2;83;1;5;2.9000;1',
      '42;208;3;70;1;5;9000.12;1',
      '208;42;1;1;79;5;0.6000;1',
      '208;42;2;1;80;5;2.9000;1;10;900;0',
      '208;42;3;1;95;5;0.12;1',
      '208;42;1;0;79;5;0.6000;1',
      // An exchanger with many reviews has made a typing error in its rate.
      '208;42;3;1;800;5;0.9000;1',
      '42;208;3;8.2;1;5;0.9000;1',
      '208;46;1;1;80;5;0.6000;1',
      '208;46;2;1;8;5;0.6000;1',
      '208;43;3;1;78;5;0.700;1',
      '208;47;3;1;78;5;0.199;1',
      '208;44;1;1;81;5;0.6000;1',
    ],
  };
  otherwise.set('info.zip', createArchive(files));

  expect(await get('/fx/banks')).toEqual({ currencies: [{ cur: 'RUB', banks: 2 }] });
  expect(await get('/fx/rate?bank=42')).toMatchObject({
    buy: { rate: 82, exch: 'Old', reviews: 6000 },
    sell: { rate: 80, exch: 'Older', reviews: 9000 },
    minReviews: 5000,
    pending: false,
  });
  expect(await get('/fx/rate?bank=43')).toMatchObject({ buy: null, sell: { rate: 78 }, minReviews: 200 });
  expect(await get('/fx/rate?bank=45')).toMatchObject({ code: 'source' });
  // The only exchanger at this bank has too few reviews to be trusted.
  expect(await get('/fx/rate?bank=47')).toMatchObject({ code: 'source' });
  // This bank has only two offers, which contradict each other.
  expect(await get('/fx/rate?bank=46')).toMatchObject({ code: 'source' });
});

test('if the file states no reviews, the offers of all exchangers are used', async () => {
  const { get, otherwise } = startDatasetTestServer(exchangerQuoteRoutes, NOON);
  const archive = createArchive({
    'bm_cy.dat': ['208;1;Tether BEP20 (USDT);;840;0', '42;2;Bank;;643;1'],
    'bm_bcodes.dat': ['643;RUB', '840;USD'],
    'bm_exch.dat': ['1;Old;'],
    'bm_rates.dat': ['208;42;1;1;80;5;0.0;1'],
  });
  otherwise.set('info.zip', archive);
  expect(await get('/fx/rate?bank=42')).toMatchObject({ sell: { rate: 80 } });
});

test('exchangers that don’t respond never cause an empty list, and an old rate isn’t returned', async () => {
  const { get, otherwise, later } = startDatasetTestServer(exchangerQuoteRoutes, NOON);
  otherwise.set('info.zip', null);
  for (const path of ['/fx/banks', '/fx/rate?bank=42']) expect(await get(path)).toMatchObject({ code: 'source' });

  otherwise.clear();
  later(2 * MINUTE);
  const good = await get('/fx/rate?bank=42');
  expect(good).toMatchObject({ bank: { id: 42, name: 'Сбербанк' }, t: Date.now(), error: null });
  expect(good.buy.rate).toBeGreaterThan(good.sell.rate);

  otherwise.set('info.zip', 'not a zip');
  later(20 * MINUTE);
  expect(await get('/fx/rate?bank=42')).toEqual({ ...good, error: 'нет данных' });
  later(HOUR);
  expect(await get('/fx/rate?bank=42')).toMatchObject({ code: 'source' });
  expect((await get('/fx/banks?cur=RUB')).banks).toContainEqual({ id: 42, name: 'Сбербанк', type: 3 });
});

test('a rate is pending while the file is loading', async () => {
  const { get, otherwise } = startDatasetTestServer((db, source) => exchangerQuoteRoutes(db, source, 1), NOON);
  otherwise.set('info.zip', new Promise(() => {}));
  expect(await get('/fx/rate?bank=42')).toMatchObject({ pending: true, sell: null });
});
