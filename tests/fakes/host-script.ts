import { build, type Rolldown } from 'vite';

/** Builds the simulated host as one script, which a test's browser runs before the app. */
async function buildHostScript(): Promise<string> {
  const results = (await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry: 'tests/fakes/page-host.ts', formats: ['iife'], name: 'pageHost' } },
  })) as Rolldown.RolldownOutput[];
  return results
    .flatMap(({ output }) => output)
    .map((file) => (file.type === 'chunk' ? file.code : ''))
    .join('');
}

let script: Promise<string> | undefined;

export function getHostScript(): Promise<string> {
  return (script ??= buildHostScript());
}
