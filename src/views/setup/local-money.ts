/** The national currency that is offered for each language of the interface. */
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { i18n } from '../../foundation/i18n';
import type { LanguageCode } from '../../foundation/text/languages';
import { app } from '../../app/app';
import { areArraysShallowEqual } from '../../foundation/lists';

/** English belongs to no single country. Romanian has its money here, though the app has no texts in it. */
const LANG_CUR: Readonly<Record<string, string>> = {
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

const offeredIn = (language: string): string[] => ['USD', LANG_CUR[language] ?? 'RUB', 'BTC'];

export function localCur(): string {
  return engine.curList().find((code) => engine.isFiat(code)) ?? LANG_CUR[i18n.lang] ?? 'RUB';
}

/** Changes the language. The offered currencies change with it, unless the user has already changed them. */
export function chooseLanguage(language: string): void {
  const { settings } = requireOpenDiary();
  const isUntouched =
    areArraysShallowEqual(settings.curList, offeredIn(settings.lang)) && !engine.isFiat(settings.displayCur);
  if (isUntouched) {
    settings.curList = offeredIn(language);
    engine.rebuild();
  }
  app.setLanguage(language);
}
