import type { Language } from './language';

/** Tajik. */
export const tg: Language = {
  letter: /[а-ъь-яёғӣқӯҳҷ]/i,
  quotes: '«»',
  glossary: {},
};
