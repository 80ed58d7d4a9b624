/**
 * `npm run phrases`: checks the English dictionary and the translations into all other languages.
 * With `-- --update` the languages' files are first brought up to date: new English texts are added, unused ones
 * removed.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { SHARED } from '../../src/lang/shared';
import { findDictionaryFaults } from './dictionary-rules';
import { readEnglish } from './english';
import { LANGUAGES } from './languages';
import { findLabelNameFaults } from './label-names';
import { parsePo, writePo } from './po';
import {
  findHashCollisions,
  findSharedTextFaults,
  listTranslatableTexts,
  updateTranslations,
} from './translatable-texts';

const { phrases, faults } = readEnglish();
const texts = listTranslatableTexts(phrases, SHARED);
faults.push(...findSharedTextFaults(phrases, SHARED).map((fault) => `${join('src', 'lang', 'shared.ts')}  ${fault}`));
faults.push(...findHashCollisions(phrases), ...findLabelNameFaults(phrases));

for (const [code, language] of Object.entries(LANGUAGES)) {
  const file = join('src', 'lang', 'po', `${code}.po`);
  let entries = parsePo(readFileSync(file, 'utf8'));
  if (process.argv.includes('--update')) {
    entries = updateTranslations(texts, entries);
    writeFileSync(file, writePo(code, entries));
  }
  for (const { english, context, rule, message } of findDictionaryFaults(texts, entries, language)) {
    faults.push(`${file}  "${english}"${context ? ` (${context})` : ''} ${message}${rule ? ` [${rule}]` : ''}`);
  }
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) console.error(`${faults.length} to mend in the phrases`);
process.exitCode = faults.length > 0 ? 1 : 0;
