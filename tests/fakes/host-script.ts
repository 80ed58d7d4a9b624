import { build, type Rolldown } from 'vite';

/**
 * Builds the simulated native host as one script. The server with a simulated market adds it to the page, before the
 * app, if the address has "?host=android" or "?host=windows". Tests use it too.
 */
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
