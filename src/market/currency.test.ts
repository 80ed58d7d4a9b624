import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HOUR } from '../foundation/time/durations';
import { QZ } from '../foundation/qz';
import { store } from '../foundation/store';
import { currency } from './currency';
import { getExchangerOffersUrl, addPartnerId } from './rates/exchanger-urls';

const file: { value: unknown } = { value: null };
vi.spyOn(store, 'loadAux').mockImplementation(() => file.value as never);
vi.spyOn(store, 'saveAux').mockImplementation((_name, value) => {
  file.value = value;
  return true;
});

const fxBanks = vi.fn<(cur?: string) => Promise<unknown>>();
const fxRate = vi.fn<(bank: number | string) => Promise<unknown>>();
const KASPI = { id: 12, name: 'Kaspi Bank', type: 3 };

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2024, 0, 5) });
  Object.assign(QZ, { server: { fxBanks, fxRate } });
});
afterEach(() => {
  vi.useRealTimers();
  delete QZ.server;
});

test('the list of banks is requested once a day, and the stored list is used when the server fails', async () => {
  fxBanks.mockResolvedValue({
    cur: 'KZT',
    give: 1,
    banks: [KASPI, { id: 0, name: 'None', type: 3 }, { id: 5, name: '' }],
  });
  expect((await currency.banks('KZT')).banks).toEqual([KASPI]);
  vi.advanceTimersByTime(23 * HOUR);
  await currency.banks('KZT');
  expect(fxBanks).toHaveBeenCalledTimes(1);

  fxBanks.mockRejectedValue(new Error('503'));
  vi.advanceTimersByTime(2 * HOUR);
  expect((await currency.banks('KZT')).banks).toEqual([KASPI]);
  expect(fxBanks).toHaveBeenCalledTimes(2);
  await expect(currency.banks('GEL')).rejects.toThrow('503');
});

test('without a server the stored list of banks is used, however old it is', async () => {
  delete QZ.server;
  file.value = { UZS: { at: 1, r: { cur: 'UZS', banks: [KASPI] } } };
  expect((await currency.banks('UZS')).banks).toEqual([KASPI]);
  await expect(currency.banks('AMD')).rejects.toThrow('Нужен сервер приложения');
  await expect(currency.bestRate(12)).rejects.toThrow('Нужен сервер приложения');
  expect(await currency.bestCurrencies()).toEqual([]);
});

test('a bank’s exchange rate is read; while the server is still fetching one, it has neither a buying nor a selling rate', async () => {
  const sell = { rate: 91.2, exch: 'Obmen', reviews: 7000 };
  fxRate.mockResolvedValue({
    t: 5,
    buy: { rate: 0 },
    sell,
    bank: { id: 42, name: 'Сбербанк' },
    links: { sell: 'https://x.y/' },
    minReviews: 5000,
  });
  expect(await currency.bestRate(42)).toMatchObject({
    ts: 5,
    at: Date.now(),
    buy: null,
    sell,
    bank: { id: 42, name: 'Сбербанк' },
    pending: false,
    error: null,
  });
  fxRate.mockResolvedValue({ pending: true });
  expect(await currency.bestRate(42)).toMatchObject({
    ts: null,
    buy: null,
    sell: null,
    bank: { id: 42 },
    links: null,
    pending: true,
  });
});

test('links contain the partner number once, and lead only to the site that lists the exchangers', () => {
  const site = 'https://www.bestchange.com/';
  expect(
    [`${site}a.html`, `${site}a?x=1`, `${site}a#top`, `${site}a?p=5#top`, undefined].map((link) =>
      addPartnerId(link, '77'),
    ),
  ).toEqual([`${site}a.html?p=77`, `${site}a?x=1&p=77`, `${site}a?p=77#top`, `${site}a?p=5#top`, `${site}?p=77`]);
  expect(addPartnerId(`${site}a`, '')).toBe(`${site}a`);
  const links = { buy: `${site}buy.html`, sell: 'https://bestchange.com.evil.org/' };
  expect([
    getExchangerOffersUrl({ links }, 'buy', '7'),
    getExchangerOffersUrl({ links }, 'sell', '7'),
    getExchangerOffersUrl(null, 'buy', '7'),
  ]).toEqual([`${site}buy.html?p=7`, `${site}?p=7`, `${site}?p=7`]);
});

test('currencies have names and badges', () => {
  expect([currency.FIATS.length, currency.name('KZT'), currency.name('XYZ')]).toEqual([
    44,
    'Казахстанский тенге',
    'XYZ',
  ]);
  expect([String(currency.badge('USDT')), String(currency.badge('RUB'))]).toEqual([
    expect.stringContaining('<i>U</i>'),
    expect.stringContaining('<i>₽</i>'),
  ]);
});
