/** Search for national currencies by code, name or country. */
import { engine } from '../../diary/engine';
import { i18n, T } from '../../foundation/i18n';
import { normalizeForSearch } from '../../foundation/text/letter-case';
import { currency } from '../../market/currency';
import { listCurrencyCountryNames } from '../../market/rates/countries';

/** The dollar has no exchange rate, so it isn't in the list of currencies and is added to the search separately. */
export const DOLLAR_CODE = 'USD';

export interface CurrencyMatch {
  kind: 'money';
  code: string;
  name: string;
}

/** Returns all currencies. Those that the user has selected for showing amounts come first. */
function listCurrenciesForSearch(): CurrencyMatch[] {
  const displayCurrencies = engine.get() ? engine.curList() : [];
  const codes = [DOLLAR_CODE, ...currency.MONEY.map(([code]) => code)];
  const all = codes.map((code): CurrencyMatch => ({ kind: 'money', code, name: currency.name(code) }));
  return all.toSorted(
    (a, b) => Number(displayCurrencies.includes(b.code)) - Number(displayCurrencies.includes(a.code)),
  );
}

/** The words by which a currency is found: its code, its name, also in English, and the names of its countries. */
function getSearchWords({ code, name }: CurrencyMatch): string[] {
  const { name: phrase, country } = currency.info(code);
  const words = [code, name, i18n.dict['en']?.[phrase], country && T(country), ...listCurrencyCountryNames(code)];
  return normalizeForSearch(words.join(' ')).split(' ');
}

export function searchCurrencies(query: string): CurrencyMatch[] {
  const searchedText = normalizeForSearch(query.trim());
  return listCurrenciesForSearch().filter(
    (match) =>
      normalizeForSearch(match.name).includes(searchedText) ||
      getSearchWords(match).some((word) => word.startsWith(searchedText)),
  );
}

/**
 * Finds currencies by a whole word: the currency's code, or a word of its name or of a country's name. The search for
 * coins or shares uses this function to find currencies too.
 */
export function findCurrenciesByExactWord(query: string): CurrencyMatch[] {
  const searchedText = normalizeForSearch(query.trim());
  return searchedText ? listCurrenciesForSearch().filter((money) => getSearchWords(money).includes(searchedText)) : [];
}
