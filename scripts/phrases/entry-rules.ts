/** Rules for a single translation: what it must keep of the English text, and how its language is written. */
import type { Language } from './languages/language';
import type { Translation } from './po';

type Rule = (entry: Translation, language: Language) => string | false | undefined;

const PLACEHOLDER = /\{[^{}]*\}|[{}]/g;
const SIGN = /[…−→←⇄$₽₿×÷±≈%·✎⠿⋮]|\p{Extended_Pictographic}|\ufe0f/gu;
const QUOTES = /["«»“”„「」‹›]/g;
const APOSTROPHES = /['’‘`´ʼʻ]/g;
const SCRIPTS = [/\p{sc=Latin}/u, /\p{sc=Cyrillic}/u, /\p{sc=Armenian}/u, /\p{sc=Georgian}/u];
/** If a translation shares this many consecutive words with its English text, it counts as not translated. */
const LEFT_WORDS = 4;

const sorted = (text: string, what: RegExp): string[] => (text.match(what) ?? []).toSorted();
const wordsOf = (text: string): string[] => text.replace(PLACEHOLDER, ' ').match(/[\p{L}\p{M}]+/gu) ?? [];
const outerSpaces = (text: string): string => text.replace(/\S.*\S|\S/s, '|');
const verseBreaks = (text: string): number => text.split(' / ').length;
const beforeClosing = (text: string): string => text.replace(/[\s»”“」)）]+$/, '');
const isCapital = (word: string): boolean => /^\p{Lu}/u.test(word);
/** Whether the text ends in an abbreviation, such as "Avg." or «дн.». */
const endsShortened = (text: string): boolean => /(?:^|\P{L})\p{L}{1,6}\.$/u.test(text);

const placeholders: Rule = ({ english, text }) => {
  const wanted = sorted(english, PLACEHOLDER).join(' ');
  return wanted !== sorted(text, PLACEHOLDER).join(' ') && `must keep the placeholders ${wanted || '(none)'}`;
};

const signs: Rule = ({ english, text }, { ownSigns = '', dollarFirst }) => {
  const kept = (of: string): string =>
    sorted(of, SIGN)
      .filter((sign) => !ownSigns.includes(sign))
      .join(' ');
  if (text.includes('...')) return 'writes "…" as three dots';
  if (/<[a-z/!]|&#?\w+;/i.test(text)) return 'holds markup';
  if (!dollarFirst && /\$\{|, \$ /.test(text)) return 'must write "$" after the number and its unit, as the app does';
  return kept(english) !== kept(text) && `must keep the signs ${kept(english) || '(none)'}`;
};

const spaces: Rule = ({ english, text }, { noBreakSpaces }) => {
  if (outerSpaces(english) !== outerSpaces(text)) return 'must keep the spaces at its ends';
  return (noBreakSpaces ? /[^\S \u00a0]|\s\s/ : /[^\S ]| {2}/).test(text) && 'holds a double or a special space';
};

/**
 * Checks that a translation keeps each " / ", which separates the lines of a verse. "3 of 5" may also become "3 / 5".
 */
const verse: Rule = ({ english, text }) =>
  verseBreaks(english) !== verseBreaks(text) &&
  !(verseBreaks(english) === 1 && english.includes(' of ')) &&
  'must keep the breaks " / "';

const endMark: Rule = ({ english, text }, { ends }) => {
  const source = beforeClosing(english);
  const end = beforeClosing(text);
  const mark = /[.?!:]$/.exec(source)?.[0];
  if (!mark) {
    const isUnit = /(?:^|\W)\w{1,7}$|\}$/.test(source) || source.length < 30;
    return /[.?!:。？！：։]$/.test(end) && !(isUnit && endsShortened(end)) && 'ends with a mark that the English lacks';
  }
  // The full stop of a short text may belong to an abbreviation and be dropped, but no other mark may replace it.
  if (source.length < 20 && endsShortened(source) && !/[?!:？！：]$/.test(end)) return false;
  return !(ends?.[mark]?.test(end) ?? end.endsWith(mark)) && `must end as the English does, with its "${mark}"`;
};

const capital: Rule = ({ english, text, phrases }, { capitals }) => {
  const [source = '', own = ''] = [english, text].map((of) => /^[¿¡]?([\p{L}\d]+)/u.exec(of)?.[1]);
  if (capitals === 'none' || !/^\p{L}/u.test(source) || !/^\p{L}/u.test(own)) return false;
  if (isCapital(source) === isCapital(own)) return false;
  // A name keeps its capital wherever it stands in the sentence.
  const isName = (word: string): boolean => /^.+\p{Lu}/u.test(word) || (text.includes(word) && english.includes(word));
  if (isCapital(own)) return capitals !== 'nouns' && !isName(own) && 'must begin with a small letter';
  return phrases.some((phrase) => /^\P{Ll}/u.test(phrase)) && 'must begin with a capital letter';
};

/**
 * Checks that a translation uses only letters of its language, and that no word mixes two alphabets. Letters from a to
 * z are always allowed. Words from the English text, and names that the Russian phrase has in quotation marks, may have
 * other letters too.
 */
const alphabet: Rule = ({ english, text, phrases }, { letter }) => {
  const isKept = (word: string): boolean =>
    english.includes(word) || phrases.some((phrase) => phrase.includes(`«${word}»`));
  for (const word of wordsOf(text)) {
    if (SCRIPTS.filter((script) => script.test(word)).length > 1) return `mixes two alphabets in "${word}"`;
    const foreign = Array.from(word).find((one) => !/[a-z]/i.test(one) && !letter.test(one));
    if (foreign && !isKept(word)) return `has the letter "${foreign}" in "${word}", which its alphabet lacks`;
  }
  return false;
};

const typography: Rule = ({ english, text }, { quotes, apostrophes = '', never = [] }) => {
  const quote = text.match(QUOTES)?.find((mark) => !quotes.includes(mark));
  if (quote) return `has the quotation mark ${quote}; its own are ${quotes}`;
  const apostrophe = text.match(APOSTROPHES)?.find((mark) => !apostrophes.includes(mark));
  if (apostrophe) return `has the apostrophe ${apostrophe}; its own is ${apostrophes || 'none'}`;
  return never.find(([pattern, , where]) => pattern.test(text) && where?.test(english) !== false)?.[1];
};

function sharesSentence(text: string, source: string, length: number): boolean {
  const own = ` ${wordsOf(text).join(' ')} `;
  const words = wordsOf(source.replace(/[«“][^»”]*[»”]/g, ' '));
  return words.some((_, from) => {
    const row = words.slice(from, from + length);
    // Names, such as exchanges and tickers, are the same in every language.
    const plain = row.filter((word) => /^\p{Ll}+$/u.test(word));
    return row.length === length && plain.length >= length - 1 && own.includes(` ${row.join(' ')} `);
  });
}

const translated: Rule = ({ english, text, phrases }) => {
  const [own, source] = [wordsOf(text), wordsOf(english)];
  const plain = source.filter((word) => /^\p{Ll}{3,}$/u.test(word));
  // Search words such as "usd rub btc usdt" are the same in every language.
  const isSearchWords = phrases.some((phrase) => /^[\p{Ll}\d -]+$/u.test(phrase) && /[a-z]/.test(phrase));
  if (
    (plain.length > 1 && own.join() === source.join()) ||
    (!isSearchWords && sharesSentence(text, english, LEFT_WORDS))
  ) {
    return 'is left in English';
  }
  // Ukrainian and other languages share many words with Russian, so only longer sequences count.
  const isRussian = (phrase: string): boolean =>
    (own.length >= LEFT_WORDS && phrase === text) || (!isSearchWords && sharesSentence(text, phrase, LEFT_WORDS + 2));
  return text !== english && phrases.some(isRussian) && 'is left in Russian';
};

export const ENTRY_RULES = { placeholders, signs, spaces, verse, endMark, capital, alphabet, typography, translated };
