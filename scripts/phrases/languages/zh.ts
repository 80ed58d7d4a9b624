import type { Language } from './language';

/** Simplified Chinese. */
export const zh: Language = {
  letter: /\p{sc=Han}/u,
  quotes: '「」“”',
  capitals: 'none',
  ownSigns: '$·…',
  ends: { '.': /。$/, '?': /？$/, '!': /！$/, ':': /：$/ },
  never: [[/\p{sc=Han}[,;:?!]/u, 'needs full-width punctuation']],
  glossary: {},
};
