/** The announcements of the server's owner that are on now, and those that the user hasn't seen yet. */
import { getServerOwnerSettings, getServerTime } from '../conditions/stored-conditions';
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
export function listCurrentAnnouncements(at = getServerTime()): Announcement[] {
  const service = getServerOwnerSettings()?.service;
  const all = service?.notices ?? (service?.notice ? [service.notice] : []);
  return all.filter(({ from, to }) => (from ?? -Infinity) <= at && at < (to ?? Infinity));
}

/** The first announcement that is on now. */
export function getCurrentAnnouncement(): Announcement | null {
  return listCurrentAnnouncements()[0] ?? null;
}

/** The first announcement that still has to be shown to the user. */
export function getNextUnseenAnnouncement(): Announcement | null {
  const { closed } = closedAnnouncementsRecord.get();
  return (
    listCurrentAnnouncements().find(
      ({ id, mode }) => !shownAnnouncementIds.has(id) && (mode === 'always' || !closed.includes(id)),
    ) ?? null
  );
}

export function markAnnouncementClosed(id: string): void {
  closedAnnouncementsRecord.change({
    closed: appendIdIfMissing(closedAnnouncementsRecord.get().closed, id, MAX_CLOSED_IDS),
  });
}

/** When the next announcement begins or ends, by the server's clock. Infinity if there is none. */
export function getNextAnnouncementChangeTime(): number {
  const at = getServerTime();
  const moments = [getServerOwnerSettings()?.service?.nextAt, ...listCurrentAnnouncements(at).map(({ to }) => to)];
  return Math.min(...moments.map((moment) => (moment != null && moment > at ? moment : Infinity)));
}
