import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';

export type InstrumentKind = 'btc' | 'crypto' | 'stock' | 'bond' | 'gold' | 'stable';

/** The name of the default category for assets, which is used if the portfolio has no other suitable category. */
export const DEFAULT_ASSET_CATEGORY = 'Активы';

/**
 * The category that is created for national currencies. New shares and coins, except for stablecoins, don't get this
 * category by default.
 */
export const CURRENCY_CATEGORY = 'Валюта';

/**
 * For each kind of instrument, the suitable categories that the setup of a new portfolio can create, the best one
 * first. A diary stores their names in the language that was used during the setup.
 */
const SETUP_CATEGORIES: Partial<Record<string, readonly string[]>> = {
  btc: ['Биткоин', 'Крипто'],
  crypto: ['Альткоины', 'Крипто'],
  stock: ['Акции'],
  bond: ['Облигации'],
  gold: ['Золото'],
} satisfies Partial<Record<InstrumentKind, readonly string[]>>;

/** For each kind of instrument, patterns for the names of suitable categories, the most specific one first. */
const NAME_PATTERNS = new Map<string, readonly RegExp[]>(
  Object.entries({
    // Not translated: parts of the names that users give to their categories.
    btc: [/биткоин|bitcoin|btc/i, /крипт|crypto/i],
    // Not translated: parts of category names.
    crypto: [/альт|alt|крипт|crypto|монет|(?<!bit)coin|token|токен(?!.*акци)/i],
    // Not translated: parts of category names.
    stock: [/акци|stock|equit|share|etf|фонд(?!.*валют)|бирж/i],
    // Not translated: parts of category names.
    bond: [/облиг|bond|офз/i],
    // Not translated: parts of category names.
    gold: [/золот|gold|металл|metal/i],
    // Not translated: parts of category names.
    stable: [/валют|резерв|кэш|cash|reserve|стейбл|stable|usd/i],
  } satisfies Record<InstrumentKind, readonly RegExp[]>),
);

/** Returns the category that suits a new instrument, or an empty text if the user has to choose one. */
export function guessCategory(instrumentKind: string): string {
  const names = engine.get()?.categories.map(({ name }) => name) ?? [];
  const fund = engine.fundName();
  const ownCategories = names.filter((name) => name !== fund);
  for (const offered of SETUP_CATEGORIES[instrumentKind] ?? []) {
    const fitting = ownCategories.find((name) => name === offered || name === T(offered));
    if (fitting) return fitting;
  }
  for (const hint of NAME_PATTERNS.get(instrumentKind) ?? []) {
    const fitting = (instrumentKind === 'stable' ? names : ownCategories).find((name) => hint.test(name));
    if (fitting) return fitting;
  }
  if (instrumentKind === 'stable') return fund;
  if (ownCategories.length > 1) return '';
  return ownCategories[0] && ownCategories[0] !== CURRENCY_CATEGORY ? ownCategories[0] : DEFAULT_ASSET_CATEGORY;
}
