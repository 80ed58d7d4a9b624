import type { Language } from './language';

/** Kazakh. */
export const kk: Language = {
  letter: /[а-яёәғқңөұүһі]/i,
  quotes: '«»',
  inflectsNames: true,
  glossary: {},
};
