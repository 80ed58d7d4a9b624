/** Finds a country's money: by its code, and by the words that people have for it. */
import { engine } from '../../diary/engine';
import { i18n, T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { currency } from '../../market/currency';
import { listCountryNames } from '../../market/rates/countries';

/** It needs no rate: a dollar is a dollar. */
export const DOLLAR = 'USD';

export interface CurrencyMatch {
  kind: 'money';
  code: string;
  name: string;
}

/** What the person counts in comes first. */
function offered(): CurrencyMatch[] {
  const counted = engine.get() ? engine.curList() : [];
  const codes = [DOLLAR, ...currency.MONEY.map(([code]) => code)];
  const all = codes.map((code): CurrencyMatch => ({ kind: 'money', code, name: currency.name(code) }));
  return all.toSorted((a, b) => Number(counted.includes(b.code)) - Number(counted.includes(a.code)));
}

/** Also in English, which does without the marks that many a keyboard lacks, and by the countries. */
function wordsFor({ code, name }: CurrencyMatch): string[] {
  const { name: phrase, country } = currency.info(code);
  const words = [code, name, i18n.dict['en']?.[phrase], country && T(country), ...listCountryNames(code)];
  return normalizeForSearch(words.join(' ')).split(' ');
}

export function searchCurrencies(query: string): CurrencyMatch[] {
  const wanted = normalizeForSearch(query.trim());
  return offered().filter(
    (money) =>
      normalizeForSearch(money.name).includes(wanted) || wordsFor(money).some((word) => word.startsWith(wanted)),
  );
}

/** Only what the query names in full: somebody looks for it among the coins or the shares. */
export function findCurrenciesByName(query: string): CurrencyMatch[] {
  const wanted = normalizeForSearch(query.trim());
  return wanted ? offered().filter((money) => wordsFor(money).includes(wanted)) : [];
}
