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

/** What the limits count by. A subscriber has one address of IPv4, but the whole second half of one of IPv6. */
export function networkOf(ip = ''): string {
  if (!ip.includes(':') || ip.includes('.')) return ip;
  const [head = [], tail = []] = ip.split('::').map((half) => half.split(':').filter(Boolean));
  const groups = Array.from({ length: 4 }, (_, place) => head[place] ?? tail[place - 8 + tail.length] ?? '0');
  return groups.map((group) => parseInt(group, 16)).join(':');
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
