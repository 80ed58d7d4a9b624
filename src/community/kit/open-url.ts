/** Addresses that strangers and outlets wrote. Only a web page is ever opened: "file:" or "javascript:" would reach the host. */
import { native } from '../../foundation/native';
import { openLink } from '../../foundation/network/open-link';
import { stringOrEmpty } from '../../foundation/type-guards';

/** The address as it parses; null unless that is http or https. */
export function parseWebUrl(address: unknown): string | null {
  try {
    const { protocol, href } = new URL(stringOrEmpty(address));
    return protocol === 'http:' || protocol === 'https:' ? href : null;
  } catch {
    return null;
  }
}

/** In the system's browser, or in a new tab. */
export function openUrl(address: unknown): void {
  const page = parseWebUrl(address);
  if (page) openLink(page);
}

/** In the host's own reader, where it has one. */
export function openArticle(address: unknown, title = ''): void {
  const page = parseWebUrl(address);
  if (page && native.has('openReader')) native.sync('openReader', page, title);
  else openUrl(page);
}
