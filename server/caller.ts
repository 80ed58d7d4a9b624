/** What a request tells of the device that sent it. */
import type { FastifyRequest } from 'fastify';

export type Language = 'ru' | 'en' | 'zh';

export interface Caller {
  ip: string;
  platform: string;
  version: string;
  language: Language;
}

/** These go into letters and lists, so they are one short word each. */
function word(header: unknown): string {
  return typeof header === 'string' && /^[\w.+-]{1,24}$/.test(header) ? header : '';
}

export function callerOf({ ip, headers }: FastifyRequest): Caller {
  const asked = headers['accept-language']?.slice(0, 2);
  return {
    ip: ip ?? '',
    platform: word(headers['x-platform']),
    version: word(headers['x-app-version']),
    language: asked === 'ru' || asked === 'zh' ? asked : 'en',
  };
}
