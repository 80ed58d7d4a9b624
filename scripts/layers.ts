/**
 * Checks the rules for imports and style sheets in `src`: a folder imports only from itself and from lower layers, and
 * doesn't use modules of lower layers through `QZ`; two subfolders don't import from each other; every style sheet
 * names its cascade layer.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';

/**
 * The folders of `src`, from the lowest up. A file may import from its own folder and from those before it in this
 * list.
 */
const LAYERS = (
  'foundation diary market app charts forms views alerts account linked ' +
  'trading workspace settings community excel themes lang'
).split(' ');
const MODULES = readFileSync(join('src', 'modules.ts'), 'utf8');
/**
 * What every file may use through `QZ`. `forms` contains functions of many layers. The others belong to screens, which
 * `main.ts` loads last: an import would load a screen and its styles earlier, and other style rules might win.
 */
const ALWAYS_THROUGH_QZ = 'forms liq mkAlerts opsDrag setup cond term'.split(' ');
/**
 * The subfolders of `src/app` are layers too, listed from the lowest up. A lower one announces changes as events
 * instead of calling a higher one.
 */
const APP_FOLDER = join('src', 'app');
const APP_LAYERS = 'appearance pages rates kit days quotes frame live start'.split(' ');

const IMPORT =
  /(?:^|\n)\s*(?:import|export)\b( type\b)?[^;'"]*?(?:from\s*)?['"](\.{1,2}\/[^'"]+)['"]|import\(\s*['"](\.{1,2}\/[^'"]+)['"]/g;
const NAMES_CASCADE_LAYER = /^(?:\s|\/\*[\s\S]*?\*\/)*@layer (?:kit|shell|screens|skins) \{/;
/**
 * Finds selectors such as `.a:has(.b) *`. If the part after `:has()` names no class or tag, the browser recalculates
 * the styles of the whole page for every node that is added.
 */
const SLOW_HAS_SELECTOR = /:has\([^(){},]*\)[^\s,{)]*\s+(?:[>~+]\s+)?(?:\*|:(?!is\(|where\())/;

const faults: string[] = [];
/** For each subfolder, the other subfolders of the same folder from which it imports, each with a file that does so. */
const importsBySubfolder = new Map<string, Map<string, string>>();

/** Returns for example "diary/ledger", or null for a file that lies directly in a folder of `src`. */
function getSubfolder(path: string): string | null {
  const [, layer, folder, inside] = path.split(sep);
  return inside ? `${layer}/${folder}` : null;
}

function getLayerIndex(path: string): number {
  return LAYERS.indexOf(path.split(sep)[1] ?? '');
}

function listImports(file: string): { wanted: string; target: string; typeOnly: boolean }[] {
  return [...readFileSync(file, 'utf8').matchAll(IMPORT)].map(([, typeOnly, named, awaited]) => {
    const wanted = named ?? awaited ?? '';
    return { wanted, target: relative('.', resolve(dirname(file), wanted)), typeOnly: Boolean(typeOnly) };
  });
}

/**
 * Returns the position in `APP_LAYERS` of a file's subfolder. A file directly in `src/app` has the position of the
 * highest subfolder from which it imports, or -1 if there is none. Imports of types don't count.
 */
function getAppLayerIndex(path: string): number {
  const folder = getSubfolder(path);
  if (folder) return APP_LAYERS.indexOf(folder.slice('app/'.length));
  const needed = listImports(path.endsWith('.ts') ? path : `${path}.ts`).filter(
    ({ target, typeOnly }) => !typeOnly && target.startsWith(APP_FOLDER + sep),
  );
  return Math.max(-1, ...needed.map(({ target }) => getAppLayerIndex(target)));
}

function checkSubfolderImport(file: string, target: string): void {
  const [own, other] = [getSubfolder(file), getSubfolder(target)];
  if (!own || own === other) return;
  if (file.startsWith(APP_FOLDER + sep) && getAppLayerIndex(target) > getAppLayerIndex(file))
    faults.push(`${file}: looks up to ${target}; announce what changed, or move the shared piece down`);
  if (other) importsBySubfolder.set(own, (importsBySubfolder.get(own) ?? new Map<string, string>()).set(other, file));
}

function checkImports(file: string): void {
  for (const { wanted, target, typeOnly } of listImports(file)) {
    if (!target.startsWith(`src${sep}`)) faults.push(`${file}: leaves src for ${wanted}`);
    else if (getLayerIndex(target) < 0) faults.push(`${file}: imports ${wanted}, which belongs to no layer`);
    else if (getLayerIndex(target) > getLayerIndex(file)) faults.push(`${file}: looks up to ${wanted}; ask through QZ`);
    else if (getLayerIndex(target) === getLayerIndex(file) && !typeOnly) checkSubfolderImport(file, target);
  }
}

/** Reports what a file uses through `QZ` instead of importing it: the event bus and the modules of lower layers. */
function checkUsesOfQz(file: string): void {
  const [lowerModules = ''] = MODULES.split(`    // ${file.split(sep)[1]}\n`);
  for (const [, name = ''] of readFileSync(file, 'utf8').matchAll(/(?<!`)\bQZ\.(\w+)/g)) {
    const isImportable = /^(on|off|emit)$/.test(name) || lowerModules.includes(`\n    ${name}: `);
    if (isImportable && !ALWAYS_THROUGH_QZ.includes(name))
      faults.push(`${file}: import ${name} instead of using QZ.${name}`);
  }
}

function checkStyleSheet(file: string): void {
  const sheet = readFileSync(file, 'utf8');
  if (!NAMES_CASCADE_LAYER.test(sheet)) faults.push(`${file}: names no layer`);
  const costly = SLOW_HAS_SELECTOR.exec(sheet)?.[0];
  if (costly) faults.push(`${file}: name a class or a tag in "${costly}"`);
}

function checkCycles(): void {
  for (const [folder, others] of importsBySubfolder) {
    for (const [other, file] of others) {
      const back = importsBySubfolder.get(other)?.get(folder);
      if (back && folder < other) faults.push(`${folder} and ${other} need each other (${file}, ${back})`);
    }
  }
}

for (const name of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
  const file = join('src', name);
  if (getLayerIndex(file) < 0 || name.endsWith('.test.ts')) continue;
  if (name.endsWith('.ts')) {
    checkImports(file);
    checkUsesOfQz(file);
  } else if (name.endsWith('.css')) checkStyleSheet(file);
}
checkCycles();

for (const fault of faults) console.error(fault);
process.exitCode = faults.length > 0 ? 1 : 0;
