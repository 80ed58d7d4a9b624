/** Offers of exchangers for USDT at the banks of several countries, a little apart from the official rate. */
import type { Bank, Exchangers, Offer } from '../market/exchangers';
import { perDollar } from './currencies';
import { chance } from './random';

const BANKS: readonly Bank[] = (
  [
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
  ] as const
).map(([id, name, type, cur]) => ({ id, name, type, cur }));

const EXCHANGERS = ['NordChange', 'BitHarbor', 'QuickCoin', 'Svetofor', 'OrangeSwap', 'SevenCoins'];
const MIN_REVIEWS = 5000;
const FIVE_MINUTES = 300_000;

export function simulatedExchangers(clock: () => number = Date.now): Exchangers {
  return {
    banks: BANKS,
    async offers({ id, cur }) {
      const t = Math.floor(clock() / FIVE_MINUTES) * FIVE_MINUTES;
      const official = perDollar(cur, t, t + 1000)?.o ?? 1;
      const luck = chance(`exchangers/${id}/${t}`);
      const offer = (margin: number): Offer => ({
        rate: Number((official * (1 + margin * (0.6 + luck()))).toPrecision(6)),
        exch: EXCHANGERS[Math.floor(luck() * EXCHANGERS.length)] ?? '',
        reviews: MIN_REVIEWS + Math.floor(luck() * 20_000),
      });
      const links = { buy: `https://www.bestchange.com/?from=${id}`, sell: `https://www.bestchange.com/?to=${id}` };
      return { t, buy: offer(0.016), sell: offer(-0.009), links, minReviews: MIN_REVIEWS };
    },
  };
}
