/**
 * A Vite plugin that turns a language's PO file into a table of translations by the hash of their English text.
 * `import table from './zh.po'` includes the table in the script; `'./de.po?table'` gives the address of a JSON file.
 */
import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Plugin } from 'vite';
import { hashPhrase, addTranslationContext } from '../../src/foundation/text/dictionary-key.ts';
import { parsePo } from './po.ts';

const SERVED = '/@dictionaries';

export function createTranslationTable(source: string): Record<string, string> {
  const ready = parsePo(source).filter(({ text, fuzzy }) => text !== '' && !fuzzy);
  return Object.fromEntries(
    ready.map(({ context, english, text }) => [hashPhrase(addTranslationContext(context, english)), text]),
  );
}

const readTableAsJson = (file: string): string => JSON.stringify(createTranslationTable(readFileSync(file, 'utf8')));

export const dictionaryPlugin: Plugin = {
  name: 'dictionaries',
  load: {
    filter: { id: /\.po(?:\?table)?$/ },
    handler(id) {
      const [file = '', asFile] = id.split('?');
      const code = basename(file, '.po');
      // A browser parses JSON faster than the same table written as code.
      if (!asFile) return `export default JSON.parse(${JSON.stringify(readTableAsJson(file))});`;
      if (this.environment.mode !== 'build') return `export default '${SERVED}/${code}';`;
      const asset = this.emitFile({ type: 'asset', name: `${code}.json`, source: readTableAsJson(file) });
      return `export default import.meta.ROLLUP_FILE_URL_${asset};`;
    },
  },
  configureServer({ middlewares }) {
    middlewares.use(SERVED, ({ url = '' }, answer) => {
      answer.end(readTableAsJson(join('src', 'lang', 'po', `${basename(url)}.po`)));
    });
  },
};
