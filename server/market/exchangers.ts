import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { asked } from '../query';
import { Refusal } from '../refusal';

export interface Bank {
  /** The aggregator's own number. */
  id: number;
  name: string;
  /** 1 electronic money, 2 cards, 3 banks, 4 transfers. */
  type: 1 | 2 | 3 | 4;
  cur: string;
}

/** The best offer of an exchanger with many good reviews: units of the currency for one USDT. */
export interface Offer {
  rate: number;
  exch: string;
  reviews: number;
}

export interface BankOffers {
  /** When the aggregator had these rates. */
  t: number;
  buy: Offer | null;
  sell: Offer | null;
  links: { buy: string; sell: string };
  minReviews: number;
}

/** Whoever knows what exchangers pay and take for USDT at a bank. */
export interface Exchangers {
  banks: readonly Bank[];
  offers(bank: Bank): Promise<BankOffers>;
}

/** Without exchangers no currency has a bank, and a rate that is asked for all the same is a failure, never empty. */
export function bankRates(exchangers: Exchangers | null): FastifyPluginAsyncTypebox {
  const banks = exchangers?.banks ?? [];
  return async (api) => {
    api.get('/fx/banks', asked({ cur: Type.Optional(Type.String()) }), async ({ query: { cur } }) => {
      if (cur === undefined) {
        const codes = [...new Set(banks.map((bank) => bank.cur))];
        return {
          currencies: codes.map((code) => ({ cur: code, banks: banks.filter((bank) => bank.cur === code).length })),
        };
      }
      return {
        cur,
        give: null,
        banks: banks.filter((bank) => bank.cur === cur).map(({ id, name, type }) => ({ id, name, type })),
      };
    });

    api.get('/fx/rate', asked({ bank: Type.Integer() }), async ({ query }) => {
      const bank = banks.find(({ id }) => id === query.bank);
      if (!exchangers || !bank) throw new Refusal(502, 'source', 'Nobody tells the rate of this bank');
      const offers = await exchangers.offers(bank).catch(() => {
        throw new Refusal(502, 'source', 'The exchangers did not answer');
      });
      return { ...offers, bank: { id: bank.id, name: bank.name }, give: null, pending: false, error: null };
    });
  };
}
