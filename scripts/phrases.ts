/**
 * Every Russian phrase of the interface has an English text, and every English text keeps the rules.
 *
 * A text with Russian letters in `src` counts as a phrase that reaches `T`, wherever it stands: in the call,
 * in a table, as a key. What is data instead (a sheet of the user's workbook, a name of a month) says so:
 * a comment that begins with "As written" excludes the statement, property or list entry that it stands before.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { type Entry, entriesOf, faultsOf, phrasesOf } from './phrase-rules';

const ENGLISH = join('src', 'lang', 'en');
const faults: string[] = [];
const english = new Map<string, string>();

function report(file: string, line: number, message: string): void {
  faults.push(`${file}:${line}  ${message}`);
}

function readEntry(file: string, entry: Entry): void {
  const before = english.get(entry.text);
  if (before) report(file, entry.line, `«${entry.text}» stands twice, first in ${before}`);
  else english.set(entry.text, `${file}:${entry.line}`);
  if (entry.asWritten) return;
  for (const fault of faultsOf(entry.text, entry.english)) {
    report(file, entry.line, `«${entry.text}»: "${entry.english}" ${fault}`);
  }
}

const joined = readFileSync(join(ENGLISH, 'index.ts'), 'utf8');
for (const name of readdirSync(ENGLISH)) {
  if (name === 'index.ts') continue;
  const file = join(ENGLISH, name);
  if (!joined.includes(`'./${name.replace('.ts', '')}'`)) report(file, 1, "isn't joined in index.ts");
  for (const entry of entriesOf(readFileSync(file, 'utf8'))) readEntry(file, entry);
}

for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' }).toSorted()) {
  // The dictionaries themselves, and pages that no build holds.
  if (!name.endsWith('.ts') || name.endsWith('.test.ts') || /^(?:lang|dev)\b/.test(name)) continue;
  const file = join('src', name);
  const { phrases, unreachable } = phrasesOf(readFileSync(file, 'utf8'));
  for (const { line, text } of unreachable)
    report(file, line, `«${text.trim()}» stands inside a template; pass it through T`);
  for (const { line, text } of phrases) {
    if (!english.has(text)) report(file, line, `«${text}» has no English text`);
  }
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) console.error(`${faults.length} to mend in the phrases`);
process.exitCode = faults.length > 0 ? 1 : 0;
