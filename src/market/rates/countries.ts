/** Finds currencies by the names of the countries that use them. */
import { i18n } from '../../foundation/i18n';
import { getDisplayName } from '../../foundation/text/display-names';
import { getCurrencyInfo } from './catalog';

const EURO = 'AT BE BG CY DE EE ES FI FR GR HR IE IT LT LU LV MT NL PT SI SK'.split(' ');

function listRegions(code: string): readonly string[] {
  if (code === 'EUR') return EURO;
  const [, region] = /^country\/([A-Z]{2})$/.exec(getCurrencyInfo(code).flag ?? '') ?? [];
  return region ? [region] : [];
}

/** Returns the names of the countries that use a currency, in the app's language and in English. */
export function listCurrencyCountryNames(currency: string): string[] {
  const locales = [i18n.LOCALE[i18n.lang] ?? i18n.lang, 'en'];
  return listRegions(currency).flatMap((region) => locales.map((locale) => getDisplayName(locale, 'region', region)));
}
