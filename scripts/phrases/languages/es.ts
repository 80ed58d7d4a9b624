import type { Language } from './language';

/** Spanish. */
export const es: Language = {
  letter: /[áéíóúüñº]/i,
  quotes: '«»',
  ends: { '?': /¿.*\?$/, '!': /¡.*!$/ },
  glossary: {},
};
