/** The rules of every language that has a PO file. */
import { az } from './az';
import { be } from './be';
import { de } from './de';
import { es } from './es';
import { fr } from './fr';
import { hy } from './hy';
import { it } from './it';
import { ka } from './ka';
import { kk } from './kk';
import { ky } from './ky';
import { pl } from './pl';
import { pt } from './pt';
import { tg } from './tg';
import { uk } from './uk';
import { uz } from './uz';
import { zh } from './zh';
import type { LanguageCode } from '../../../src/foundation/text/languages';
import type { Language } from './language';

export const LANGUAGES: Readonly<Record<string, Language>> = {
  zh,
  uk,
  be,
  kk,
  uz,
  ky,
  tg,
  hy,
  az,
  ka,
  de,
  fr,
  es,
  it,
  pt,
  pl,
} satisfies Record<Exclude<LanguageCode, 'ru' | 'en'>, Language>;
