import { isOlderThan } from '../../time/age';
import { DAY, WEEK } from '../../time/durations';
import { store } from '../../store';

/** Image address → when it failed. */
type Failures = Record<string, number>;
/** What TradingView's search found: `l`, the logo id, is empty when it found none. */
type Searches = Record<string, { l: string; t: number }>;

let failures: Failures | null = null;
let searches: Searches | null = null;

function fresh<Entry>(record: Record<string, Entry> | null, keep: (entry: Entry) => boolean): Record<string, Entry> {
  const kept = Object.entries(record ?? {}).filter(([, entry]) => keep(entry));
  return Object.assign(Object.create(null) as Record<string, Entry>, Object.fromEntries(kept));
}

function failed(): Failures {
  return (failures ??= fresh(store.loadAux<Failures>('qz-logo-bad'), (at) => !isOlderThan(at, WEEK)));
}

/** An image that failed isn't asked for again for a week. Offline, every image fails: that says nothing. */
export function markBad(address: string): void {
  if (!address || !navigator.onLine) return;
  const record = failed();
  record[address] = Date.now();
  store.saveAux('qz-logo-bad', record);
}

export function isBrokenImage(address: string): boolean {
  return address in failed();
}

function found(): Searches {
  return (searches ??= fresh(store.loadAux<Searches>('qz-tv-logos'), (entry) => typeof entry?.t === 'number'));
}

/** A found id holds for 30 days, "none" for 7; undefined: search. */
export function getCachedLogoId(key: string): string | undefined {
  const entry = found()[key];
  if (!entry) return undefined;
  return isOlderThan(entry.t, entry.l ? 30 * DAY : WEEK) ? undefined : entry.l;
}

export function cacheLogoId(key: string, logo: string): void {
  const record = found();
  record[key] = { l: logo, t: Date.now() };
  store.saveAux('qz-tv-logos', record);
}
