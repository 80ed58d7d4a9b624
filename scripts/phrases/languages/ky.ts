import type { Language } from './language';

/** Kyrgyz. */
export const ky: Language = {
  letter: /[а-яёңөү]/i,
  quotes: '«»',
  inflectsNames: true,
  glossary: {},
};
