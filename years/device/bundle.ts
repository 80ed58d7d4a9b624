/** The app's modules as one function: each call of it is an app that has just started, with nothing in its memory. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { setFlagsFromString } from 'node:v8';
import { Script } from 'node:vm';
import { build, normalizePath, type Plugin } from 'vite';
import type * as App from './app';

export type AppModules = typeof App;
/** The page's globals by name. */
export type Scope = Record<string, unknown>;

const HOME = fileURLToPath(new URL('../../', import.meta.url));
/** Another checkout may be played in the place of this one. */
const PLAYED = process.env['APP'] ?? HOME;
/** The app of a second device, where one is still on the page of before an update. */
export const OTHER = process.env['OTHER'];

/** The rooms of which no figure depends. */
const LOOKS = /import '\.\/(?:lang|charts|community|themes|views|workspace|settings)\b.*';\n/g;

/** `home`: the checkout whose app is played, where that is another one. */
function appIn(home: string): Plugin {
  // Vite's paths have "/" on Windows, too.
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

/**
 * Whatever is optimised for one start of the app is of little use to the next one: it pays for what runs very often only.
 * The rest is quick enough when it is compiled plainly, once.
 */
function compilesPlainly(): void {
  for (const flag of ['--always-sparkplug', '--interrupt-budget=3000000']) setFlagsFromString(flag);
}

export async function appOf(names: readonly string[], home = PLAYED): Promise<(scope: Scope) => AppModules> {
  const code = await bundled(home);
  compilesPlainly();
  const script = new Script(`(function (${names.join(', ')}) { const exports = {}; ${code}\nreturn exports; })`, {
    filename: 'app.js',
  });
  const run = script.runInThisContext() as (...globals: unknown[]) => AppModules;
  return (scope) => run(...names.map((name) => scope[name]));
}
