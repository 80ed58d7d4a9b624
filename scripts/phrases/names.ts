/** A sentence that sends the reader to a button or, as "Settings → Themes", to a page calls it what stands there. */
import type { Phrase } from './english';

/** Named in sentences, and no label of the app. */
const ELSEWHERE = new Set(
  [
    // A workbook's sheets and columns.
    ['Динамика всех активов', 'Распределение активов', 'Общая динамика', 'Состав портфеля', 'Доллар · Продажа'],
    // Android, a mailbox, the bot of a messenger.
    ['Приложения', 'Хранилище', 'Очистить данные', 'Изображения', 'Спам', 'Запустить', 'Привязать'],
    // What the key of an exchange may do.
    ['Создать ключ API', 'Чтение', 'Торговля', 'Торговлю', 'Вывод'],
    // Advice that has a sum in it, and names that a person might give.
    ['Докупить', 'Сократить', 'Долгосрок', 'Семейный'],
  ].flat(),
);

const NAME = /(?<=«)[^»]+|(?<=→ )[^«»→.]+/g;

const wordsOf = (name: string): string[] => name.replace(/[….:]$/, '').split(' ');

function stemOf(word: string, ending: number): string {
  return word.slice(0, Math.max(3, word.length - ending));
}

/** Whether a text speaks of a label; in the languages where a name takes endings, by the beginning of its words. */
export function mentionsLabel(text: string, label: string, takesEndings: boolean): boolean {
  const [small, words] = [text.toLowerCase(), wordsOf(label.toLowerCase())];
  return takesEndings ? words.every((word) => small.includes(stemOf(word, 3))) : small.includes(words.join(' '));
}

/** «Настройках» is said of «Настройки». */
function isForm(name: string, label: string): boolean {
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

/** The names that a Russian sentence says, each with the labels that it may stand for: «Операциях» with two. */
export function namedIn(sentence: string, labels: ReadonlyMap<string, unknown>): Map<string, string[]> {
  // A title alone, as of a book, sends nobody anywhere.
  const isSentence = /\p{L}/u.test(sentence.replace(/«[^»]*»/g, ''));
  const quoted = isSentence ? (sentence.match(NAME) ?? []).filter((name) => !ELSEWHERE.has(name)) : [];
  return new Map(
    quoted.flatMap((name): [string, string[]][] => {
      if (labels.has(name)) return [[name, [name]]];
      // Other programs' names have Latin letters, and a label begins with a capital.
      return /^[А-ЯЁ]/.test(name) ? [[name, [...labels.keys()].filter((label) => isForm(name, label))]] : [];
    }),
  );
}

/** The sentence still sends to what has been renamed, or its English text calls it something else. */
export function faultsOfNames(phrases: readonly Phrase[]): string[] {
  const english = new Map(phrases.map((phrase) => [phrase.russian, phrase.english]));
  return phrases.flatMap((phrase) =>
    [...namedIn(phrase.russian, english)].flatMap(([name, labels]) => {
      const texts = labels.map((label) => english.get(label) ?? '');
      if (texts.some((text) => mentionsLabel(phrase.english, text, true))) return [];
      const wrong = texts[0] === undefined ? 'and nothing on the screen is called so' : `which is "${texts[0]}"`;
      return `${phrase.place}  «${phrase.russian}»: "${phrase.english}" speaks of «${name}», ${wrong}`;
    }),
  );
}
