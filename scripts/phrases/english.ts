/**
 * Checks that every Russian phrase in the code has an English text and that this text keeps the rules.
 *
 * Every text with Russian letters in `src` counts as a phrase that is translated with `T`, wherever it stands. A
 * comment that begins with "Not translated" excludes the statement, property or list entry after it, for example the
 * name of a sheet in a workbook.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { findEnglishFaults } from './english-rules';
import { findLabelRole } from './label-roles';
import { readDictionaryEntries, findPhrases } from './source-phrases';

const ENGLISH = join('src', 'lang', 'en');

export interface Phrase {
  russian: string;
  english: string;
  /** The name of the phrase's file in the English dictionary, without ".ts". */
  area: string;
  /** The file and line in the English dictionary. */
  place: string;
  /** The files that use the phrase, and what it is on the screen, such as a button. */
  uses: { file: string; role: string | undefined }[];
}

function readEntries(faults: string[]): Map<string, Phrase> {
  const phrases = new Map<string, Phrase>();
  const joined = readFileSync(join(ENGLISH, 'index.ts'), 'utf8');
  for (const name of readdirSync(ENGLISH).toSorted()) {
    if (name === 'index.ts') continue;
    const file = join(ENGLISH, name);
    const area = basename(name, '.ts');
    if (!joined.includes(`'./${area}'`)) faults.push(`${file}  isn't joined in index.ts`);
    for (const { text: russian, english, line, asWritten } of readDictionaryEntries(readFileSync(file, 'utf8'))) {
      const place = `${file}:${line}`;
      const before = phrases.get(russian);
      if (before) faults.push(`${place}  «${russian}» stands twice, first in ${before.place}`);
      else phrases.set(russian, { russian, english, area, place, uses: [] });
      if (asWritten) continue;
      for (const fault of findEnglishFaults(russian, english))
        faults.push(`${place}  «${russian}»: "${english}" ${fault}`);
    }
  }
  return phrases;
}

function findUses(phrases: ReadonlyMap<string, Phrase>, faults: string[]): void {
  const sources: string[] = [];
  for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' }).toSorted()) {
    // Tests, dictionaries and pages that exist only during development are skipped.
    if (!name.endsWith('.ts') || name.endsWith('.test.ts') || /^(?:lang|dev)\b/.test(name)) continue;
    const file = join('src', name);
    const code = readFileSync(file, 'utf8');
    sources.push(code);
    const found = findPhrases(code);
    for (const { line, text } of found.unreachable) {
      faults.push(`${file}:${line}  «${text.trim()}» stands inside a template; pass it through T`);
    }
    for (const { line, start, text } of found.phrases) {
      const phrase = phrases.get(text);
      if (phrase) phrase.uses.push({ file, role: findLabelRole(code.slice(0, start)) });
      else faults.push(`${file}:${line}  «${text}» has no English text`);
    }
  }
  // Some names are written into the diary in Russian and passed to `T` only when they are read from there. Such a
  // phrase counts as used if the code contains it as a text.
  const isStored = (russian: string): boolean => sources.some((code) => code.includes(`'${russian}'`));
  for (const { russian, place, uses } of phrases.values()) {
    if (uses.length === 0 && !isStored(russian)) faults.push(`${place}  «${russian}» stands nowhere in the code`);
  }
}

export function readEnglish(): { phrases: Phrase[]; faults: string[] } {
  const faults: string[] = [];
  const phrases = readEntries(faults);
  findUses(phrases, faults);
  return { phrases: [...phrases.values()], faults };
}
