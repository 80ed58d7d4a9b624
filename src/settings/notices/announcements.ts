/** The announcements of the server's owner that are on now, and those that the user hasn't seen yet. */
import { config, now } from '../conditions/stored-conditions';
import { type Announcement, parseTextList } from '../conditions/parse-conditions';
import { createDeviceRecord, appendIdIfMissing } from '../device-record';

const MAX_CLOSED_IDS = 100;

const closedAnnouncementsRecord = createDeviceRecord('qz-notice', ({ closed }) => ({ closed: parseTextList(closed) }));
/**
 * The ids of the announcements that were shown since the app started, or since it last returned after a long time in
 * the background.
 */
export const shownAnnouncementIds = new Set<string>();

/** The announcements that are on now, in the order set by the server's owner. */
export function list(at = now()): Announcement[] {
  const service = config()?.service;
  const all = service?.notices ?? (service?.notice ? [service.notice] : []);
  return all.filter(({ from, to }) => (from ?? -Infinity) <= at && at < (to ?? Infinity));
}

/** The first announcement that is on now. */
export function current(): Announcement | null {
  return list()[0] ?? null;
}

/** The first announcement that still has to be shown to the user. */
export function waiting(): Announcement | null {
  const { closed } = closedAnnouncementsRecord.get();
  return (
    list().find(({ id, mode }) => !shownAnnouncementIds.has(id) && (mode === 'always' || !closed.includes(id))) ?? null
  );
}

export function markAnnouncementClosed(id: string): void {
  closedAnnouncementsRecord.change({
    closed: appendIdIfMissing(closedAnnouncementsRecord.get().closed, id, MAX_CLOSED_IDS),
  });
}

/** When the next announcement begins or ends, by the server's clock. Infinity if there is none. */
export function getNextAnnouncementChangeTime(): number {
  const at = now();
  const moments = [config()?.service?.nextAt, ...list(at).map(({ to }) => to)];
  return Math.min(...moments.map((moment) => (moment != null && moment > at ? moment : Infinity)));
}
