/** Information about a client and its device, which is read from the request. */
import type { FastifyRequest } from 'fastify';

export type Language = 'ru' | 'en' | 'zh';

export interface ClientInfo {
  ip: string;
  platform: string;
  version: string;
  language: Language;
}

/**
 * Returns a header's value if it is one short word, because these values are shown in e-mails and lists. Otherwise
 * returns an empty text.
 */
function toShortWord(header: unknown): string {
  return typeof header === 'string' && /^[\w.+-]{1,24}$/.test(header) ? header : '';
}

/**
 * Returns the first `length` groups of an IPv6 address. An IPv4 address is returned whole, without the IPv6 prefix or
 * the port that some proxies add.
 */
function truncateIpAddress(ip: string, length: number): string {
  const ipv4 = /(?:^|:)(\d+(?:\.\d+){3})(?::\d+)?$/.exec(ip)?.[1];
  if (ipv4 || !ip.includes(':')) return ipv4 ?? ip;
  const [head = [], tail = []] = ip.split('::').map((half) => half.split(':').filter(Boolean));
  const groups = Array.from({ length }, (_, place) => head[place] ?? tail[place - 8 + tail.length] ?? '0');
  return groups.map((group) => parseInt(group, 16).toString(16)).join(':');
}

/**
 * Returns the address by which requests per second are counted: an IPv4 address, or the first 64 bits of an IPv6
 * address, which all devices of a home share.
 */
export function getRequestRateLimitKey(ip = ''): string {
  return truncateIpAddress(ip, 4);
}

/**
 * Returns the address by which most limits count clients: an IPv4 address, or the first 48 bits of an IPv6 address. 64
 * bits wouldn't be enough, because an IPv6 customer can have thousands of 64-bit networks and could use a new one for
 * each attempt.
 */
export function getClientNetwork(ip = ''): string {
  return truncateIpAddress(ip, 3);
}

export function getClientInfo({ ip, headers }: FastifyRequest): ClientInfo {
  const requestedLanguage = headers['accept-language']?.slice(0, 2);
  return {
    ip: ip ?? '',
    platform: toShortWord(headers['x-platform']),
    version: toShortWord(headers['x-app-version']),
    language: requestedLanguage === 'ru' || requestedLanguage === 'zh' ? requestedLanguage : 'en',
  };
}
