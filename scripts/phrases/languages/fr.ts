import type { Language } from './language';

/** French. */
export const fr: Language = {
  letter: /[àâæçéèêëîïôœùûüÿ]/i,
  quotes: '«»',
  apostrophes: '’',
  noBreakSpaces: true,
  never: [[/ [:;!?»]|« |«\S|\S»|[^\s(!?][;!?]|\S:(?:\s|$)/, 'needs a no-break space before : ; ! ? and inside « »']],
  glossary: {},
};
