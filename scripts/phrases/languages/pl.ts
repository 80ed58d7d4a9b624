import type { Language } from './language';

/** Polish. */
export const pl: Language = {
  letter: /[ąćęłńóśźż]/i,
  quotes: '„”',
  inflectsNames: true,
  glossary: {},
};
