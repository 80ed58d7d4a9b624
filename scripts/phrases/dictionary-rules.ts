/**
 * Checks a language's whole file: every text is translated, and the translations agree with each other and with the
 * glossary.
 */
import { ENTRY_RULES } from './entry-rules';
import type { Language, RuleName } from './languages/language';
import { findMentionedLabels, mentionsLabel } from './label-names';
import type { Translation } from './po';
import { getTextKey, type TranslatableText } from './translatable-texts';

export interface Fault {
  english: string;
  context?: string | undefined;
  /** The broken rule. A fault without a rule can't be listed as an exception. */
  rule?: RuleName;
  message: string;
}

/**
 * English texts with at least this many characters are also checked for translations of an unusual length and for
 * translations that belong to another text.
 */
const LONG_TEXT = 60;

function createFault({ english, context }: TranslatableText, message: string, rule?: RuleName): Fault {
  return { english, context, message, rule };
}

function checkCompleteness(texts: readonly TranslatableText[], entries: readonly Translation[]): Fault[] {
  const byKey = new Map(entries.map((entry) => [getTextKey(entry), entry]));
  const wanted = new Set(texts.map(getTextKey));
  const stale = entries
    .filter((entry) => !wanted.has(getTextKey(entry)))
    .map((entry) => createFault(entry, 'is no text of the app any more'));
  const lacking = texts.flatMap((text) => {
    const entry = byKey.get(getTextKey(text));
    if (!entry?.text) return createFault(text, 'has no translation');
    return entry.fuzzy ? createFault(text, 'is fuzzy') : [];
  });
  return [...stale, ...lacking];
}

function checkGlossary(entries: readonly Translation[], language: Language): Fault[] {
  const plain = new Map(entries.filter(({ context }) => !context).map(({ english, text }) => [english, text]));
  return Object.entries(language.glossary)
    .filter(([english, term]) => plain.get(english) !== term)
    .map(([english, term]) => ({ english, message: `is "${term}" in the glossary` }));
}

/** Finds translations that mention a button or a page, but not by the name that it has in the same language. */
function checkNamedLabels(entries: readonly Translation[], { inflectsNames }: Language): Fault[] {
  const byPhrase = new Map(entries.flatMap((entry) => entry.phrases.map((phrase) => [phrase, entry] as const)));
  return entries.flatMap((entry) => {
    const named = entry.phrases.flatMap((phrase) => [...findMentionedLabels(phrase, byPhrase).values()]);
    return named.flatMap((phrases) => {
      const labels = phrases.flatMap((phrase) => byPhrase.get(phrase) ?? []);
      const [label] = labels;
      if (!label || labels.some(({ text }) => mentionsLabel(entry.text, text, inflectsNames === true))) return [];
      return createFault(entry, `must call “${label.english}” "${label.text}"`, 'button');
    });
  });
}

const getLengthRatio = ({ english, text }: Translation): number => text.length / english.length;

/**
 * Finds translations that are much shorter or longer than usual for their English text. They may lack a part or contain
 * two texts.
 */
function checkLengths(long: readonly Translation[]): Fault[] {
  const usual = long.map(getLengthRatio).toSorted((a, b) => a - b)[long.length >> 1] ?? 1;
  return long
    .filter((entry) => getLengthRatio(entry) < usual / 2 || getLengthRatio(entry) > usual * 2)
    .map((entry) =>
      createFault(entry, `is too ${getLengthRatio(entry) < usual ? 'short' : 'long'} for its English`, 'length'),
    );
}

/**
 * Finds long translations that are the same for two different English texts. One of them is probably in the wrong
 * entry.
 */
function findRepeatedTranslations(long: readonly Translation[]): Fault[] {
  const first = new Map(long.toReversed().map(({ text, english }) => [text, english]));
  return long
    .filter(({ text, english }) => first.get(text) !== english)
    .map((entry) => createFault(entry, `has the translation of "${first.get(entry.text)}"`, 'twin'));
}

/** Removes the faults that are listed as exceptions, and adds a fault for each exception that isn't needed. */
function applyExceptions(faults: readonly Fault[], { exceptions = {} }: Language): Fault[] {
  const idle = Object.entries(exceptions).flatMap(([rule, texts]) =>
    texts
      .filter((english) => !faults.some((one) => one.rule === rule && one.english === english))
      .map((english) => ({ english, message: `needs no exception from "${rule}"` })),
  );
  return [...faults.filter(({ rule, english }) => !(rule && exceptions[rule]?.includes(english))), ...idle];
}

export function findDictionaryFaults(
  texts: readonly TranslatableText[],
  entries: readonly Translation[],
  language: Language,
): Fault[] {
  const byKey = new Map(texts.map((text) => [getTextKey(text), text]));
  const ready = entries.flatMap((entry) => {
    const text = byKey.get(getTextKey(entry));
    return text && entry.text && !entry.fuzzy ? { ...entry, ...text } : [];
  });
  const long = ready.filter(({ english }) => english.length >= LONG_TEXT);
  const ofEntries = ready.flatMap((entry) =>
    Object.entries(ENTRY_RULES).flatMap(([name, rule]) => {
      const message = rule(entry, language);
      return message ? createFault(entry, message, name as RuleName) : [];
    }),
  );
  const written = [
    ...ofEntries,
    ...checkNamedLabels(ready, language),
    ...checkLengths(long),
    ...findRepeatedTranslations(long),
  ];
  return [
    ...checkCompleteness(texts, entries),
    ...checkGlossary(ready, language),
    ...applyExceptions(written, language),
  ];
}
