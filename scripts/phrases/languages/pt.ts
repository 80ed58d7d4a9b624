import type { Language } from './language';

/** European Portuguese. */
export const pt: Language = {
  letter: /[áàâãçéêíóôõúº]/i,
  quotes: '«»',
  glossary: {},
};
