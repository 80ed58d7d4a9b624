const VOWEL = /[аеёиоуыэюя]/i;
/** Letters that can't follow a hyphen at the beginning of a line. */
const NOT_AT_LINE_START = /[ьъй]/i;
const HYPHEN = '\u00ad';
/** The fewest letters of a word on either side of a line break. */
const MIN_LETTERS = 3;

function hyphenate(word: string): string {
  const letters = [...word];
  return letters
    .map((letter, i) => {
      const next = letters[i + 1] ?? '';
      const room = i + 1 >= MIN_LETTERS && letters.length - i - 1 >= MIN_LETTERS;
      // If several consonants follow, the end of the syllable isn't certain, so there is no break: «Корректиро-вка»
      // would be wrong.
      const open = VOWEL.test(next + (letters[i + 2] ?? ''));
      return room && open && VOWEL.test(letter) && !NOT_AT_LINE_START.test(next) ? letter + HYPHEN : letter;
    })
    .join('');
}

/**
 * Adds soft hyphens to long Russian words, because not every browser can hyphenate Russian. Words shorter than
 * `minLength` stay as they are.
 */
export function addSoftHyphens(text: string, minLength = 11): string {
  return text.replace(/[А-Яа-яЁё]+/g, (word) => (word.length < minLength ? word : hyphenate(word)));
}
