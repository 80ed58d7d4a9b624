/** Decides from which addresses an article may load pictures and videos, and shortens links for display. */
import { communityRequests } from '../../account/client/community-requests';

const MAX_PATH_LENGTH = 24;
const SHORTENED_PATH_LENGTH = 22;

/**
 * The address from which a picture is loaded: an https address or a file of the app server. Null for any other address.
 */
export function resolvePictureUrl(url: string | null | undefined): string | null {
  return communityRequests.imageUrl(url) ?? communityRequests.mediaUrl(url);
}

/** The address from which a video is loaded. Null if the video isn't a file of the app server. */
export function resolveUploadedVideoUrl(url: string): string | null {
  return communityRequests.mediaUrl(url);
}

/** A short form of an address for display: the host name and the beginning of the path. */
export function shortenUrl(url: string): string {
  const [, site, path = ''] = /^https?:\/\/(?:www\.)?([^/?#]+)([^?#]*)/.exec(url) ?? [];
  if (!site) return url;
  if (path === '/') return site;
  return site + (path.length > MAX_PATH_LENGTH ? `${path.slice(0, SHORTENED_PATH_LENGTH)}…` : path);
}
