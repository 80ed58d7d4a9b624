/**
 * Creates the list of texts for translators: each English text once, and once more for each Russian phrase that needs
 * its own translation.
 */
import { hashPhrase, addTranslationContext } from '../../src/foundation/text/dictionary-key';
import type { Phrase } from './english';
import type { Translation } from './po';

export type TranslatableText = Pick<Translation, 'english' | 'context' | 'about' | 'phrases'>;
type SharedTexts = Readonly<Record<string, readonly string[]>>;

/**
 * English texts with up to this many characters count as labels. For these, translators get a hint on what the label
 * is, such as a button.
 */
const MAX_LABEL_LENGTH = 24;

export const getTextKey = ({ context, english }: Pick<TranslatableText, 'context' | 'english'>): string =>
  addTranslationContext(context, english);

function groupBy<Item>(items: readonly Item[], by: (item: Item) => string): Map<string, [Item, ...Item[]]> {
  const groups = new Map<string, [Item, ...Item[]]>();
  for (const item of items) {
    const group = groups.get(by(item));
    if (group) group.push(item);
    else groups.set(by(item), [item]);
  }
  return groups;
}

function describeForTranslator(phrases: readonly [Phrase, ...Phrase[]]): string {
  const [{ area, english }] = phrases;
  if (english.length > MAX_LABEL_LENGTH) return area;
  const roles = new Set(phrases.flatMap(({ uses }) => uses.flatMap(({ role }) => role ?? [])));
  const unknown = /^\p{Ll}/u.test(english) ? 'words beside a value' : 'label';
  return `${area}: ${[...roles].join(', ') || unknown}`;
}

export function listTranslatableTexts(phrases: readonly Phrase[], shared: SharedTexts): TranslatableText[] {
  const contextOf = ({ russian, english }: Phrase): string | undefined =>
    Object.hasOwn(shared, english) && shared[english]?.includes(russian) ? russian : undefined;
  return [...groupBy(phrases, (phrase) => addTranslationContext(contextOf(phrase), phrase.english)).values()].map(
    (group) => ({
      english: group[0].english,
      context: contextOf(group[0]),
      about: describeForTranslator(group),
      phrases: group.map(({ russian }) => russian),
    }),
  );
}

/**
 * Checks `src/lang/shared.ts`: every English text that stands for several Russian phrases must be listed there, with
 * the phrases that need their own translation.
 */
export function findSharedTextFaults(phrases: readonly Phrase[], shared: SharedTexts): string[] {
  const served = groupBy(phrases, ({ english }) => english);
  const unlisted = [...served]
    .filter(([english, group]) => group.length > 1 && !Object.hasOwn(shared, english))
    .map(
      ([english, group]) =>
        `"${english}" serves «${group.map(({ russian }) => russian).join('», «')}» and isn't listed`,
    );
  const wrong = Object.entries(shared).flatMap(([english, split]) => {
    const russian = served.get(english)?.map((phrase) => phrase.russian) ?? [];
    if (russian.length < 2) return `"${english}" isn't shared any more`;
    if (russian.every((phrase) => split.includes(phrase))) return `"${english}" keeps no phrase for its plain entry`;
    return split
      .filter((phrase) => !russian.includes(phrase))
      .map((phrase) => `"${english}" doesn't serve «${phrase}»`);
  });
  return [...unlisted, ...wrong];
}

/**
 * Returns a message for each group of dictionary keys with the same hash. The app looks up each phrase under two keys,
 * with and without the Russian phrase, so both are checked even if only one has a translation.
 */
export function findHashCollisions(phrases: readonly Phrase[]): string[] {
  const keys = new Set(phrases.flatMap(({ russian, english }) => [english, addTranslationContext(russian, english)]));
  return [...groupBy([...keys], hashPhrase).values()]
    .filter((same) => same.length > 1)
    .map((same) => `"${same.join('" and "')}" have one hash; reword one of them`);
}

/**
 * Returns a language's entries for the current English texts. A reworded text keeps its translation, marked as fuzzy,
 * if its Russian phrase is the same.
 */
export function updateTranslations(texts: readonly TranslatableText[], before: readonly Translation[]): Translation[] {
  const byKey = new Map(before.map((entry) => [getTextKey(entry), entry]));
  const byPhrase = new Map(before.flatMap((entry) => entry.phrases.map((phrase) => [phrase, entry] as const)));
  return texts.map((text) => {
    const same = byKey.get(getTextKey(text));
    const old = same ?? text.phrases.map((phrase) => byPhrase.get(phrase.trim())).find(Boolean);
    return { ...text, text: old?.text ?? '', fuzzy: same?.fuzzy ?? Boolean(old?.text), remark: old?.remark };
  });
}
