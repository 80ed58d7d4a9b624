const VOWEL = /[аеёиоуыэюя]/i;
/** Letters that no line may begin with. */
const TIED = /[ьъй]/i;
const HYPHEN = '\u00ad';
/** So many letters stand on either side of a break. */
const LEAST = 3;

function hyphenate(word: string): string {
  const letters = [...word];
  return letters
    .map((letter, i) => {
      const next = letters[i + 1] ?? '';
      const room = i + 1 >= LEAST && letters.length - i - 1 >= LEAST;
      // Before several consonants a syllable may end anywhere: «Корректиро-вка» reads wrong.
      const open = VOWEL.test(next + (letters[i + 2] ?? ''));
      return room && open && VOWEL.test(letter) && !TIED.test(next) ? letter + HYPHEN : letter;
    })
    .join('');
}

/** Lets long Russian words break in narrow tiles: browsers know no Russian hyphenation everywhere. */
export function shy(text: string, least = 11): string {
  return text.replace(/[А-Яа-яЁё]+/g, (word) => (word.length < least ? word : hyphenate(word)));
}
