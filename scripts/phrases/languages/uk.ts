import type { Language } from './language';

/** Ukrainian. */
export const uk: Language = {
  letter: /[а-щьюяєії]/i,
  quotes: '«»',
  apostrophes: '’',
  inflectsNames: true,
  glossary: {},
};
