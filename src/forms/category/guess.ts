import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';

export type InstrumentKind = 'btc' | 'crypto' | 'stock' | 'bond' | 'gold' | 'stable';

/** The one category of a portfolio that has none of its own besides the fund. */
export const NO_CAT = 'Активы';

/** Made where money was picked: it is no place for a coin or a share, even if there is no other. */
export const CURRENCY_CATEGORY = 'Валюта';

/** What the set-up calls the fitting categories, the best one first. They are kept in the language of that day. */
const OFFERED: Partial<Record<string, readonly string[]>> = {
  btc: ['Биткоин', 'Крипто'],
  crypto: ['Альткоины', 'Крипто'],
  stock: ['Акции'],
  bond: ['Облигации'],
  gold: ['Золото'],
} satisfies Partial<Record<InstrumentKind, readonly string[]>>;

/** What the names of fitting categories say, the best sign first. */
const HINTS = new Map<string, readonly RegExp[]>(
  Object.entries({
    // As written: pieces of the names that people give.
    btc: [/биткоин|bitcoin|btc/i, /крипт|crypto/i],
    // As written.
    crypto: [/альт|alt|крипт|crypto|монет|(?<!bit)coin|token|токен(?!.*акци)/i],
    // As written.
    stock: [/акци|stock|equit|share|etf|фонд(?!.*валют)|бирж/i],
    // As written.
    bond: [/облиг|bond|офз/i],
    // As written.
    gold: [/золот|gold|металл|metal/i],
    // As written.
    stable: [/валют|резерв|кэш|cash|reserve|стейбл|stable|usd/i],
  } satisfies Record<InstrumentKind, readonly RegExp[]>),
);

/** The category that fits a new instrument; an empty text when the user has to choose. */
export function guessCat(kind: string): string {
  const names = engine.get()?.categories.map(({ name }) => name) ?? [];
  const fund = engine.fundName();
  const own = names.filter((name) => name !== fund);
  for (const offered of OFFERED[kind] ?? []) {
    const fitting = own.find((name) => name === offered || name === T(offered));
    if (fitting) return fitting;
  }
  for (const hint of HINTS.get(kind) ?? []) {
    const fitting = (kind === 'stable' ? names : own).find((name) => hint.test(name));
    if (fitting) return fitting;
  }
  if (kind === 'stable') return fund;
  if (own.length > 1) return '';
  return own[0] && own[0] !== CURRENCY_CATEGORY ? own[0] : NO_CAT;
}
