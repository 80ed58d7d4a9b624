import type { Language } from './language';

/** Armenian. */
export const hy: Language = {
  letter: /[ա-և]/i,
  quotes: '«»',
  ends: { '.': /։$/, '?': /՞|։$/, '!': /՜|։$/, ':': /[՝.]$/ },
  never: [[/!|\?(?!»)|[ա-և]:|․/, 'needs the Armenian marks, and a plain dot between clauses']],
  glossary: {},
};
