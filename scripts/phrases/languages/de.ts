import type { Language } from './language';

/** German. */
export const de: Language = {
  letter: /[äöüß]/i,
  quotes: '„“',
  capitals: 'nouns',
  glossary: {},
};
