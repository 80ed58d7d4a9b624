import type { onRequestAsyncHookHandler } from 'fastify';

/** Lets each address send `rate` requests a second, and twice as many at once after a pause. */
export function limited(rate: number): onRequestAsyncHookHandler {
  const spent = new Map<string, { left: number; at: number }>();
  return async (request, reply) => {
    const now = Date.now();
    const before = spent.get(request.ip);
    const left = before ? Math.min(2 * rate, before.left + ((now - before.at) / 1000) * rate) : 2 * rate;
    // The one that waited longest stands first: it has its whole allowance back and can be forgotten.
    spent.delete(request.ip);
    for (const [address, { at }] of spent) {
      if (now - at < 2000) break;
      spent.delete(address);
    }
    spent.set(request.ip, { left: Math.max(0, left - 1), at: now });
    if (left < 1) await reply.code(429).send({ error: 'Too many requests', code: 'too_many' });
  };
}
