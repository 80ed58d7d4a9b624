import type { Language } from './language';

/** Italian. */
export const it: Language = {
  letter: /[àèéìòù]/i,
  quotes: '«»',
  apostrophes: '’',
  glossary: {},
};
