/**
 * Stores on the device which logo images failed to load, and the results of searches for logos on TradingView. The app
 * doesn't repeat these requests and searches for some days.
 */
import { isOlderThan } from '../../time/age';
import { DAY, WEEK } from '../../time/durations';
import { store } from '../../store';

/** Maps the URL of an image to the moment at which it failed to load. */
type FailedImages = Record<string, number>;
/**
 * Results of searches for a logo on TradingView, by search key: `l` is the logo's id, or empty when none was found, and
 * `t` is the time of the search.
 */
type LogoSearches = Record<string, { l: string; t: number }>;

let failures: FailedImages | null = null;
let searches: LogoSearches | null = null;

function filterEntries<Entry>(
  record: Record<string, Entry> | null,
  keep: (entry: Entry) => boolean,
): Record<string, Entry> {
  const kept = Object.entries(record ?? {}).filter(([, entry]) => keep(entry));
  return Object.assign(Object.create(null) as Record<string, Entry>, Object.fromEntries(kept));
}

function getFailedImages(): FailedImages {
  return (failures ??= filterEntries(store.loadAux<FailedImages>('qz-logo-bad'), (at) => !isOlderThan(at, WEEK)));
}

/**
 * Marks an image as broken, so that it isn't requested again for a week. Failures while the device is offline don't
 * count.
 */
export function markImageAsBroken(url: string): void {
  if (!url || !navigator.onLine) return;
  const record = getFailedImages();
  record[url] = Date.now();
  store.saveAux('qz-logo-bad', record);
}

export function isBrokenImage(url: string): boolean {
  return url in getFailedImages();
}

function getLogoSearches(): LogoSearches {
  return (searches ??= filterEntries(
    store.loadAux<LogoSearches>('qz-tv-logos'),
    (entry) => typeof entry?.t === 'number',
  ));
}

/**
 * Returns the logo id that an earlier search found, or an empty text if the search found none. Returns undefined if a
 * new search is needed. A found id is valid for 30 days, an empty result for 7.
 */
export function getCachedLogoId(searchKey: string): string | undefined {
  const entry = getLogoSearches()[searchKey];
  if (!entry) return undefined;
  return isOlderThan(entry.t, entry.l ? 30 * DAY : WEEK) ? undefined : entry.l;
}

export function cacheLogoId(searchKey: string, logoId: string): void {
  const record = getLogoSearches();
  record[searchKey] = { l: logoId, t: Date.now() };
  store.saveAux('qz-tv-logos', record);
}
