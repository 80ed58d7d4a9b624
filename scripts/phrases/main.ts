/**
 * `npm run phrases`: checks the English dictionary and the translations into all other languages.
 * With `-- --update` the languages' files are first brought up to date: new English texts are added, unused ones
 * removed.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { SHARED } from '../../src/lang/shared';
import { faultsOfDictionary } from './dictionary-rules';
import { readEnglish } from './english';
import { LANGUAGES } from './languages';
import { faultsOfNames } from './names';
import { parsePo, writePo } from './po';
import { faultsOfHashes, faultsOfShared, textsOf, updated } from './texts';

const { phrases, faults } = readEnglish();
const texts = textsOf(phrases, SHARED);
faults.push(...faultsOfShared(phrases, SHARED).map((fault) => `${join('src', 'lang', 'shared.ts')}  ${fault}`));
faults.push(...faultsOfHashes(phrases), ...faultsOfNames(phrases));

for (const [code, language] of Object.entries(LANGUAGES)) {
  const file = join('src', 'lang', 'po', `${code}.po`);
  let entries = parsePo(readFileSync(file, 'utf8'));
  if (process.argv.includes('--update')) {
    entries = updated(texts, entries);
    writeFileSync(file, writePo(code, entries));
  }
  for (const { english, context, rule, message } of faultsOfDictionary(texts, entries, language)) {
    faults.push(`${file}  "${english}"${context ? ` (${context})` : ''} ${message}${rule ? ` [${rule}]` : ''}`);
  }
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) console.error(`${faults.length} to mend in the phrases`);
process.exitCode = faults.length > 0 ? 1 : 0;
