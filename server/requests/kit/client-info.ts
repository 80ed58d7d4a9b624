/** What a request tells of the device that sent it. */
import type { FastifyRequest } from 'fastify';

export type Language = 'ru' | 'en' | 'zh';

export interface ClientInfo {
  ip: string;
  platform: string;
  version: string;
  language: Language;
}

/** These go into letters and lists, so they are one short word each. */
function word(header: unknown): string {
  return typeof header === 'string' && /^[\w.+-]{1,24}$/.test(header) ? header : '';
}

/** An address of IPv4 as it is, also out of one of IPv6 and without the port that some proxies add. */
function firstGroups(ip: string, length: number): string {
  const short = /(?:^|:)(\d+(?:\.\d+){3})(?::\d+)?$/.exec(ip)?.[1];
  if (short || !ip.includes(':')) return short ?? ip;
  const [head = [], tail = []] = ip.split('::').map((half) => half.split(':').filter(Boolean));
  const groups = Array.from({ length }, (_, place) => head[place] ?? tail[place - 8 + tail.length] ?? '0');
  return groups.map((group) => parseInt(group, 16).toString(16)).join(':');
}

/** What the requests in a second are counted by. A home has one address of IPv4, but the whole second half of one of IPv6. */
export function getNetworkPrefix(ip = ''): string {
  return firstGroups(ip, 4);
}

/** What all else is counted by: a subscriber of IPv6 may have thousands of such networks, and take another for each try. */
export function clientAddressOf(ip = ''): string {
  return firstGroups(ip, 3);
}

export function getClientInfo({ ip, headers }: FastifyRequest): ClientInfo {
  const asked = headers['accept-language']?.slice(0, 2);
  return {
    ip: ip ?? '',
    platform: word(headers['x-platform']),
    version: word(headers['x-app-version']),
    language: asked === 'ru' || asked === 'zh' ? asked : 'en',
  };
}
