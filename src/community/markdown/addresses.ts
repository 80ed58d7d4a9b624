/** Which addresses of an article are shown, and how. */
import { communityPaths } from '../../account/client/community-paths';

const LONGEST_PATH = 24;
const CUT_PATH = 22;

/** Where to load a picture from: an https address or a file of the server. Null for any other. */
export function pic(address: string | null | undefined): string | null {
  return communityPaths.imageUrl(address) ?? communityPaths.mediaUrl(address);
}

/** A video comes only from the app's own server. */
export function videoSource(address: string): string | null {
  return communityPaths.mediaUrl(address);
}

/** The site and the beginning of the path. */
export function host(address: string): string {
  const [, site, path = ''] = /^https?:\/\/(?:www\.)?([^/?#]+)([^?#]*)/.exec(address) ?? [];
  if (!site) return address;
  if (path === '/') return site;
  return site + (path.length > LONGEST_PATH ? `${path.slice(0, CUT_PATH)}…` : path);
}
