/** Imports look down: a file imports from its own folder and from those that stand before it here. */
import { readFileSync, readdirSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';

const ORDER = [
  'foundation',
  'diary',
  'market',
  'app',
  'charts',
  'forms',
  'views',
  'alerts',
  'account',
  'linked',
  'trading',
  'workspace',
  'settings',
  'community',
  'excel',
  'themes',
  'lang',
];
/** The directory of modules names every folder, by type only; the namespace object carries its type. */
const DIRECTORY = join('src', 'modules.ts');

const IMPORT =
  /(?:^|\n)\s*(?:import|export)\b[^;'"]*?(?:from\s*)?['"](\.{1,2}\/[^'"]+)['"]|import\(\s*['"](\.{1,2}\/[^'"]+)['"]/g;
const faults: string[] = [];

for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
  if (!name.endsWith('.ts') || name.endsWith('.test.ts')) continue;
  const file = join('src', name);
  const own = ORDER.indexOf(name.split(sep)[0] ?? '');
  if (own < 0) continue;
  for (const match of readFileSync(file, 'utf8').matchAll(IMPORT)) {
    const wanted = match[1] ?? match[2] ?? '';
    const target = relative('.', resolve(dirname(file), wanted));
    if (`${target}.ts` === DIRECTORY) {
      if (file !== join('src', 'foundation', 'qz.ts'))
        faults.push(`${file}: only qz.ts reads the directory of modules`);
      continue;
    }
    const other = ORDER.indexOf(relative('src', target).split(sep)[0] ?? '');
    if (target.startsWith('..') || !target.startsWith(`src${sep}`)) faults.push(`${file}: leaves src for ${wanted}`);
    else if (other < 0 && !target.startsWith(join('src', 'styles')))
      faults.push(`${file}: imports ${wanted}, which belongs to no folder`);
    else if (other > own) faults.push(`${file}: looks up to ${wanted}; ask through QZ`);
  }
}

for (const fault of faults) console.error(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
