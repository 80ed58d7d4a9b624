/** Checks the English text of a Russian phrase: its placeholders, punctuation, spaces and first letter. */
import { RUSSIAN } from './source-phrases';

const placeholders = (text: string): string => (text.match(/\{[^}]*\}?|\}/g) ?? []).join(' ');
const ABBREVIATION = /(?:^|[\s(])[\p{L}.]{1,5}\.$/u;

/**
 * Returns the punctuation mark at the end of a text, or an empty string. The full stop of an abbreviation doesn't
 * count.
 */
function endMark(text: string): string {
  const trimmed = text.trim();
  const short = trimmed.length < 30 && !/[.!?]\s/.test(trimmed) && ABBREVIATION.test(trimmed);
  return short ? '' : (/[.?!:…)]$/.exec(trimmed)?.[0] ?? '');
}

function firstCase(text: string): 'capital' | 'small' | null {
  const first = text.trim().charAt(0);
  if (first.toLowerCase() === first.toUpperCase()) return null;
  return first === first.toUpperCase() ? 'capital' : 'small';
}

/**
 * Whether an English text begins with a name. A name keeps its capital letter even if the Russian phrase begins with a
 * small one: «только для OKX» → "OKX only".
 */
function beginsWithName(phrase: string, english: string): boolean {
  const word = /^[\p{L}\d]+/u.exec(english.trim())?.[0] ?? '';
  return word === word.toUpperCase() || phrase.includes(word);
}

/** Returns a message for each rule that the English text of a Russian phrase breaks. */
export function findEnglishFaults(phrase: string, english: string): string[] {
  const cases = [firstCase(phrase), firstCase(english)];
  const outsideQuotes = english.replace(/«[^»]*»/g, '');
  const faults: [boolean, string][] = [
    [english === '', 'is empty'],
    [placeholders(phrase) !== placeholders(english), `must keep the placeholders ${placeholders(phrase) || '(none)'}`],
    [/<[a-z/!]|&#?\w+;/i.test(english), 'holds markup'],
    [/[^\S ]/.test(english), 'holds a space other than the ordinary one'],
    [
      /^\s/.test(phrase) !== /^\s/.test(english) || /\s$/.test(phrase) !== /\s$/.test(english),
      'must keep the space at its end',
    ],
    [english.includes('...'), 'writes "…" as three dots'],
    [english.includes('"'), 'has straight quotes; use “”'],
    [/«[^»\u0400-\u04ff]*»/.test(english), 'has «» quotes; use “”'],
    [RUSSIAN.test(outsideQuotes), 'is partly Russian'],
    [/[\d}]\s?\$/.test(english), 'must have "$" before the number'],
    [
      cases[0] !== null && cases[1] !== null && cases[0] !== cases[1] && !beginsWithName(phrase, english),
      `must begin with a ${cases[0]} letter`,
    ],
    [
      endMark(phrase) !== endMark(english) && !(phrase.endsWith('.') && english.endsWith('.')),
      endMark(phrase) ? `must end with "${endMark(phrase)}"` : 'ends with a mark that the phrase lacks',
    ],
  ];
  return faults.filter(([fault]) => fault).map(([, message]) => message);
}
