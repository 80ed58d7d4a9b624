import { build, type Rolldown } from 'vite';

/** The page's host as one classic script, which a test's browser runs before the app's own. */
async function made(): Promise<string> {
  const results = (await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry: 'tests/standins/page-host.ts', formats: ['iife'], name: 'pageHost' } },
  })) as Rolldown.RolldownOutput[];
  return results
    .flatMap(({ output }) => output)
    .map((file) => (file.type === 'chunk' ? file.code : ''))
    .join('');
}

let script: Promise<string> | undefined;

export function hostScript(): Promise<string> {
  return (script ??= made());
}
