import type { Language } from './language';

/** Belarusian, in the official orthography. */
export const be: Language = {
  letter: /[а-зй-шы-яёіў]/i,
  quotes: '«»',
  apostrophes: '’',
  inflectsNames: true,
  glossary: {},
};
