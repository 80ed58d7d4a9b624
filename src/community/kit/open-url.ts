/**
 * Opens links from posts, news and the library's articles. Only web pages are opened, because "file:" or "javascript:"
 * addresses could harm the native host.
 */
import { native } from '../../foundation/native';
import { openLink } from '../../foundation/network/open-link';
import { stringOrEmpty } from '../../foundation/type-guards';

/** The normalized address, or null if it isn't an http or https address. */
export function parseWebUrl(address: unknown): string | null {
  try {
    const { protocol, href } = new URL(stringOrEmpty(address));
    return protocol === 'http:' || protocol === 'https:' ? href : null;
  } catch {
    return null;
  }
}

/**
 * Opens a web page in the system's browser or in a new tab. Does nothing if the address isn't an http or https address.
 */
export function openWebPage(address: unknown): void {
  const page = parseWebUrl(address);
  if (page) openLink(page);
}

/** Opens a web page in the native host's reader, or in the browser if the host has none. */
export function openWebPageInReader(address: unknown, title = ''): void {
  const page = parseWebUrl(address);
  if (page && native.has('openReader')) native.sync('openReader', page, title);
  else openWebPage(page);
}
