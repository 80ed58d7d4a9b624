/** Which addresses of an article are shown, and how. */
import { communityRequests } from '../../account/client/community-requests';

const LONGEST_PATH = 24;
const CUT_PATH = 22;

/** Where to load a picture from: an https address or a file of the server. Null for any other. */
export function pic(address: string | null | undefined): string | null {
  return communityRequests.imageUrl(address) ?? communityRequests.mediaUrl(address);
}

/** A video comes only from the app's own server. */
export function resolveVideoUrl(address: string): string | null {
  return communityRequests.mediaUrl(address);
}

/** The site and the beginning of the path. */
export function host(address: string): string {
  const [, site, path = ''] = /^https?:\/\/(?:www\.)?([^/?#]+)([^?#]*)/.exec(address) ?? [];
  if (!site) return address;
  if (path === '/') return site;
  return site + (path.length > LONGEST_PATH ? `${path.slice(0, CUT_PATH)}…` : path);
}
