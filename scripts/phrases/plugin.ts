/** The page imports a language's PO file as a table: the hash of an English text → its translation. */
import type { Plugin } from 'vite';
import { hash, inContext } from '../../src/foundation/text/text-key.ts';
import { parsePo } from './po.ts';

export function tableOf(source: string): Record<string, string> {
  const ready = parsePo(source).filter(({ text, fuzzy }) => text !== '' && !fuzzy);
  return Object.fromEntries(ready.map(({ context, english, text }) => [hash(inContext(context, english)), text]));
}

export const dictionaries: Plugin = {
  name: 'dictionaries',
  transform: {
    filter: { id: /\.po$/ },
    handler: (source) => ({
      // A browser reads JSON faster than the same table written as code.
      code: `export default JSON.parse(${JSON.stringify(JSON.stringify(tableOf(source)))});`,
      map: { mappings: '' },
      moduleType: 'js',
    }),
  },
};
