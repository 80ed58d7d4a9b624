import { readFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import files from '@fastify/static';
import type { FastifyPluginAsync } from 'fastify';

const META = /http-equiv="Content-Security-Policy"\s+content="([^"]+)"/;

/** The policy as it stands in the page; a frame's owner can only be named in a header. */
export async function policyOf(pageDir: string): Promise<string> {
  const policy = META.exec(await readFile(join(pageDir, 'index.html'), 'utf8'))?.[1];
  if (!policy) throw new Error('The page has no content security policy');
  return `${policy.replace(/\s+/g, ' ').trim()}; frame-ancestors 'self'`;
}

export function page(pageDir: string): FastifyPluginAsync {
  return async (server) => {
    const policy = await policyOf(pageDir);
    // The builder names these files after their content.
    const forGood = join(pageDir, 'assets') + sep;
    await server.register(files, {
      root: pageDir,
      cacheControl: false,
      setHeaders(reply, path) {
        reply.header('Cache-Control', path.startsWith(forGood) ? 'public, max-age=31536000, immutable' : 'no-cache');
        reply.header('Content-Security-Policy', policy);
        reply.header('X-Content-Type-Options', 'nosniff');
      },
    });
  };
}
