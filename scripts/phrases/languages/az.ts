import type { Language } from './language';

/** Azerbaijani. */
export const az: Language = {
  letter: /[əığşçöüİ]/i,
  quotes: '«»',
  glossary: {},
};
