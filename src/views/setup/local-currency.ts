/** The national currency that is offered for each language of the interface. */
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { i18n } from '../../foundation/i18n';
import type { LanguageCode } from '../../foundation/text/languages';
import { app } from '../../app/app';
import { areArraysShallowEqual } from '../../foundation/lists';

/**
 * The national currency for each language code. English is missing, because the countries that use it have different
 * currencies. Romanian isn't among the app's languages, so its entry isn't needed at present.
 */
const CURRENCY_BY_LANGUAGE: Readonly<Record<string, string>> = {
  ru: 'RUB',
  uk: 'UAH',
  be: 'BYN',
  kk: 'KZT',
  uz: 'UZS',
  ky: 'KGS',
  tg: 'TJS',
  hy: 'AMD',
  az: 'AZN',
  ka: 'GEL',
  ro: 'MDL',
  de: 'EUR',
  fr: 'EUR',
  es: 'EUR',
  it: 'EUR',
  pt: 'EUR',
  pl: 'PLN',
  zh: 'CNY',
} satisfies Record<Exclude<LanguageCode, 'en'> | 'ro', string>;

export const listDefaultCurrencies = (language: string): string[] => [
  'USD',
  CURRENCY_BY_LANGUAGE[language] ?? 'RUB',
  'BTC',
];

/**
 * Returns the first national currency among the user's display currencies. If there is none, the result is the currency
 * for the app's language, or rubles if the language is English.
 */
export function getPreferredNationalCurrency(): string {
  return engine.curList().find((code) => engine.isFiat(code)) ?? CURRENCY_BY_LANGUAGE[i18n.lang] ?? 'RUB';
}

/**
 * Changes the language. The offered currencies change with it, unless the user has already changed them or selected a
 * national currency.
 */
export function changeLanguageAndCurrencies(language: string): void {
  const { settings } = requireOpenDiary();
  const isUntouched =
    areArraysShallowEqual(settings.curList, listDefaultCurrencies(settings.lang)) &&
    !engine.isFiat(settings.displayCur);
  if (isUntouched) {
    settings.curList = listDefaultCurrencies(language);
    engine.rebuild();
  }
  app.setLanguage(language);
}
