import type { Language } from './language';

/** Uzbek, in Latin letters. */
export const uz: Language = {
  letter: /[ʻʼ]/,
  quotes: '«»',
  apostrophes: 'ʻʼ',
  never: [[/[^og]ʻ|[og]ʼ/i, 'takes ʻ after o and g, and ʼ elsewhere']],
  glossary: {},
};
