/**
 * Bundles the app's modules into one function. Each call of this function starts a new app, with nothing in its memory.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Script } from 'node:vm';
import { build, normalizePath, type Plugin } from 'vite';
import type * as App from './app';

export type AppModules = typeof App;
/** The page's globals by name. */
export type Scope = Record<string, unknown>;

const HOME = fileURLToPath(new URL('../../', import.meta.url));
/** The checkout whose app is simulated. The environment variable `APP` can name another checkout than this one. */
const PLAYED = process.env['APP'] ?? HOME;
/**
 * The checkout whose app the second device runs, for example an older version that the user hasn't updated yet. If it
 * isn't set, both devices run the same app.
 */
export const OTHER = process.env['OTHER'];

/**
 * Matches the imports in `main.ts` that the simulation leaves out, such as screens and themes, because no figure
 * depends on them.
 */
const LOOKS = /import '\.\/(?:lang|charts|community|themes|views|workspace|settings)\b.*';\n/g;

/**
 * Returns a Vite plugin that loads the app's modules from the checkout `home`, without styles, images and translations.
 */
function appIn(home: string): Plugin {
  // Vite's paths contain "/" on Windows, too, so this path must have the same form.
  const source = normalizePath(join(home, 'src'));
  return {
    name: 'app-in',
    enforce: 'pre',
    resolveId: {
      filter: { id: /^the-app$|^\.\.\/\.\.\/src\// },
      handler: (id) => `${source}/${id === 'the-app' ? 'without-looks' : id.slice('../../src/'.length)}.ts`,
    },
    load: {
      filter: { id: /without-looks\.ts$|\.(?:css|svg|png|webp|woff2|po)(?:\?|$)/ },
      handler: (id) =>
        id.endsWith('.ts') ? readFileSync(join(source, 'main.ts'), 'utf8').replaceAll(LOOKS, '') : 'export default ""',
    },
  };
}

async function bundled(home: string): Promise<string> {
  const answer = await build({
    configFile: false,
    root: HOME,
    logLevel: 'error',
    plugins: [appIn(home)],
    build: {
      write: false,
      minify: false,
      target: 'esnext',
      lib: { entry: 'years/device/app.ts', formats: ['cjs'], fileName: 'app' },
      rolldownOptions: { output: { codeSplitting: false } },
    },
  });
  const [made] = [answer].flat();
  return made && 'output' in made ? made.output[0].code : '';
}

export async function appOf(names: readonly string[], home = PLAYED): Promise<(scope: Scope) => AppModules> {
  const code = await bundled(home);
  const script = new Script(`(function (${names.join(', ')}) { const exports = {}; ${code}\nreturn exports; })`, {
    filename: 'app.js',
  });
  const run = script.runInThisContext() as (...globals: unknown[]) => AppModules;
  return (scope) => run(...names.map((name) => scope[name]));
}
