import type { Language } from './language';

/** Georgian. */
export const ka: Language = {
  letter: /[ა-ჰ]/,
  quotes: '„“',
  capitals: 'none',
  inflectsNames: true,
  glossary: {},
};
