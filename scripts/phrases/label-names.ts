/** Checks that a sentence which mentions a button, or a page as in "Settings → Themes", uses its current name. */
import type { Phrase } from './english';

/** Names that sentences mention but that aren't labels of the app. */
const OTHER_NAMES = new Set(
  [
    // These are names of sheets and columns in an exported workbook.
    ['Динамика всех активов', 'Распределение активов', 'Общая динамика', 'Состав портфеля', 'Доллар · Продажа'],
    // These are names in Android, in a mailbox and in a messenger's bot.
    ['Приложения', 'Хранилище', 'Очистить данные', 'Изображения', 'Спам', 'Запустить', 'Привязать'],
    // These are labels on an exchange's page for API keys, such as the permissions of a key.
    ['Создать ключ API', 'Чтение', 'Торговля', 'Торговлю', 'Вывод'],
    // The first two are beginnings of advice that continues with an amount. The others are examples of category names.
    ['Докупить', 'Сократить', 'Долгосрок', 'Семейный'],
  ].flat(),
);

const NAME = /(?<=«)[^»]+|(?<=→ )[^«»→.]+/g;

const wordsOf = (name: string): string[] => name.replace(/[….:]$/, '').split(' ');

function stemOf(word: string, ending: number): string {
  return word.slice(0, Math.max(3, word.length - ending));
}

/**
 * Whether a text mentions a label. If `takesEndings` is true, only the beginnings of the words are compared, so that
 * inflected names are found too.
 */
export function mentionsLabel(text: string, label: string, takesEndings: boolean): boolean {
  const [small, words] = [text.toLowerCase(), wordsOf(label.toLowerCase())];
  return takesEndings ? words.every((word) => small.includes(stemOf(word, 3))) : small.includes(words.join(' '));
}

/** Whether a name is an inflected form of a label, as «Настройках» of «Настройки». */
function isInflectedForm(name: string, label: string): boolean {
  if (name[0] !== label[0]) return false;
  const [said, written] = [wordsOf(name), wordsOf(label)];
  return (
    said.length === written.length &&
    said.every((word, at) => {
      const other = written[at] ?? '';
      return word.startsWith(stemOf(other, 2)) && Math.abs(word.length - other.length) < 3;
    })
  );
}

/**
 * Returns the names of buttons and pages that a Russian sentence mentions in quotation marks or after an arrow, each
 * with the labels that it may mean. «Операциях», for example, may be a form of two labels.
 */
export function findMentionedLabels(sentence: string, labels: ReadonlyMap<string, unknown>): Map<string, string[]> {
  // A text that is only a quoted title, for example of a book, mentions no label.
  const isSentence = /\p{L}/u.test(sentence.replace(/«[^»]*»/g, ''));
  const quoted = isSentence ? (sentence.match(NAME) ?? []).filter((name) => !OTHER_NAMES.has(name)) : [];
  return new Map(
    quoted.flatMap((name): [string, string[]][] => {
      if (labels.has(name)) return [[name, [name]]];
      // A name in Latin letters belongs to another program. A name that begins with a small letter can't be a label,
      // because every label begins with a capital.
      return /^[А-ЯЁ]/.test(name) ? [[name, [...labels.keys()].filter((label) => isInflectedForm(name, label))]] : [];
    }),
  );
}

/**
 * Finds phrases that mention a label which doesn't exist, and phrases whose English text calls a label by another name
 * than the screen does.
 */
export function findLabelNameFaults(phrases: readonly Phrase[]): string[] {
  const english = new Map(phrases.map((phrase) => [phrase.russian, phrase.english]));
  return phrases.flatMap((phrase) =>
    [...findMentionedLabels(phrase.russian, english)].flatMap(([name, labels]) => {
      const texts = labels.map((label) => english.get(label) ?? '');
      if (texts.some((text) => mentionsLabel(phrase.english, text, true))) return [];
      const wrong = texts[0] === undefined ? 'and nothing on the screen is called so' : `which is "${texts[0]}"`;
      return `${phrase.place}  «${phrase.russian}»: "${phrase.english}" speaks of «${name}», ${wrong}`;
    }),
  );
}
