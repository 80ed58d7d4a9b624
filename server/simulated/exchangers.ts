/**
 * Simulates the website that lists the quotes of exchangers: at which rates they trade USDT for money at the banks of
 * several countries. The quotes differ a little from the official rates.
 */
import { zipSync } from 'fflate';
import { MINUTE } from '../../src/foundation/time/durations';
import { getDollarRateCandle } from './currencies';
import type { SimulatedService } from './service';
import { createSeededRandomSource } from './random';

/** The id, name, kind and currency of each payment method. */
const BANKS = [
  [42, 'Сбербанк', 3, 'RUB'],
  [105, 'Т-Банк', 3, 'RUB'],
  [52, 'Альфа-Банк', 3, 'RUB'],
  [51, 'ВТБ', 3, 'RUB'],
  [95, 'Райффайзен', 3, 'RUB'],
  [59, 'Visa, MasterCard, МИР', 2, 'RUB'],
  [6, 'ЮMoney', 1, 'RUB'],
  [21, 'СБП', 4, 'RUB'],
  [56, 'Монобанк', 3, 'UAH'],
  [29, 'ПриватБанк', 3, 'UAH'],
  [60, 'Visa, MasterCard', 2, 'UAH'],
  [66, 'Kaspi Bank', 3, 'KZT'],
  [90, 'Halyk Bank', 3, 'KZT'],
  [32, 'Visa, MasterCard', 2, 'KZT'],
  [73, 'Visa, MasterCard', 2, 'BYN'],
  [82, 'Беларусбанк', 3, 'BYN'],
  [85, 'Uzcard', 2, 'UZS'],
  [87, 'Humo', 2, 'UZS'],
  [77, 'Ziraat Bank', 3, 'TRY'],
  [79, 'Papara', 1, 'TRY'],
  [65, 'Visa, MasterCard', 2, 'EUR'],
  [70, 'Revolut', 1, 'EUR'],
  [71, 'SEPA', 4, 'EUR'],
  [93, 'TBC Bank', 3, 'GEL'],
  [97, 'Ameriabank', 3, 'AMD'],
] as const;

const USDT = 208;
const CURRENCIES = ['USD', ...new Set(BANKS.map(([, , , cur]) => cur))];
/**
 * Each exchanger's name and number of positive reviews. The exchanger with the fewest reviews offers the best rates, to
 * test that the app prefers exchangers with many reviews.
 */
const EXCHANGERS = [
  ['NordChange', 21_400],
  ['BitHarbor', 15_050],
  ['QuickCoin', 9310],
  ['Svetofor', 6200],
  ['OrangeSwap', 5120],
  ['SevenCoins', 12],
] as const;
const UPDATE_INTERVAL_MS = 5 * MINUTE;

/**
 * Converts table rows to semicolon-separated text (CSV) in the Windows-1251 encoding. Besides ASCII, only Russian
 * letters without "ё" are supported.
 */
function encodeTable(rows: readonly (readonly unknown[])[]): Buffer {
  const text = rows.map((row) => row.join(';')).join('\n');
  return Buffer.from(
    text.replaceAll(/[А-я]/g, (letter) => String.fromCharCode(letter.charCodeAt(0) - 0x350)),
    'latin1',
  );
}

function createOffers(t: number) {
  return BANKS.flatMap(([id, , , cur]) => {
    const official = getDollarRateCandle(cur, t, t + 1000)?.o ?? 1;
    const random = createSeededRandomSource(`exchangers/${id}/${t}`);
    return EXCHANGERS.flatMap(([, reviews], place) => {
      const rate = (margin: number) => (official * (1 + margin * (reviews < 100 ? -1 : 0.8 + random()))).toPrecision(6);
      return [
        [id, USDT, place + 1, rate(0.016), 1, 50_000, `0.${reviews}`, 1, 10, 9000, 0],
        [USDT, id, place + 1, 1, rate(-0.009), 50_000, `0.${reviews}`, 1, 10, 9000, 0],
      ];
    });
  });
}

export const exchangerAggregator: SimulatedService = ({ path, now }) => {
  if (path !== '/info.zip') return undefined;
  const paymentMethods = [[USDT, 'Tether BEP20 (USDT)', 0, 'USD'] as const, ...BANKS];
  const body = zipSync({
    'bm_cy.dat': encodeTable(
      paymentMethods.map(([id, name, kind, cur], place) => [id, place, name, name, CURRENCIES.indexOf(cur), kind]),
    ),
    'bm_bcodes.dat': encodeTable([...CURRENCIES.entries()]),
    'bm_exch.dat': encodeTable(EXCHANGERS.map(([name], place) => [place + 1, name])),
    'bm_rates.dat': encodeTable(createOffers(now - (now % UPDATE_INTERVAL_MS))),
  });
  return { status: 200, type: 'application/zip', body };
};
