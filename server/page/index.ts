/** Serves the files of the built app to browsers, with their headers for caching and security. */
import { readFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import files from '@fastify/static';
import type { FastifyPluginAsync } from 'fastify';
import type { Settings } from '../settings';
import { simulatedNativeHostRoutes } from './simulated-host';

const CSP_META_TAG = /http-equiv="Content-Security-Policy"\s+content="([^"]+)"/;

const SCRIPT_TYPE = 'text/javascript; charset=utf-8';
/**
 * Returns the global variables that this server adds to the page's "server.js": whether the market is simulated, and
 * whether the app starts without asking for an account.
 */
export function buildPageGlobalsScript({ simulated, ownMachine }: Pick<Settings, 'simulated' | 'ownMachine'>): string {
  const names = [simulated && 'QZ_MADE_UP', ownMachine && 'QZ_NO_START'].filter(Boolean);
  // `??=` keeps a value that a test has already set.
  return names.map((name) => `\nglobalThis.${name} ??= true;\n`).join('');
}

/**
 * Reads the content security policy from the page's meta tag. The rule on frames is added here, because it only works
 * in a header.
 */
async function readContentSecurityPolicy(pageDir: string): Promise<string> {
  const policy = CSP_META_TAG.exec(await readFile(join(pageDir, 'index.html'), 'utf8'))?.[1];
  if (!policy) throw new Error('The page has no content security policy');
  return `${policy.replace(/\s+/g, ' ').trim()}; frame-ancestors 'self'`;
}

export function appPageRoutes(
  pageDir: string,
  settings: Pick<Settings, 'simulated' | 'ownMachine'>,
): FastifyPluginAsync {
  return async (server) => {
    const headers = {
      'Cache-Control': 'no-cache',
      'Content-Security-Policy': await readContentSecurityPolicy(pageDir),
      'X-Content-Type-Options': 'nosniff',
    };
    // The names of these files contain a hash of their content, so browsers may cache them permanently.
    const hashedFilesFolder = join(pageDir, 'assets') + sep;
    await server.register(files, {
      root: pageDir,
      cacheControl: false,
      preCompressed: true,
      setHeaders(reply, path) {
        reply.headers(headers);
        if (path.startsWith(hashedFilesFolder)) reply.header('Cache-Control', 'public, max-age=31536000, immutable');
      },
    });
    if (settings.simulated) await server.register(simulatedNativeHostRoutes(pageDir, headers));
    const extraGlobals = buildPageGlobalsScript(settings);
    if (!extraGlobals) return;
    const script = await readFile(join(pageDir, 'server.js'), 'utf8');
    server.get('/server.js', (_request, reply) =>
      reply
        .headers(headers)
        .type(SCRIPT_TYPE)
        .send(script + extraGlobals),
    );
  };
}
