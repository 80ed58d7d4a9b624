/** The owner's announcements: which are on, and which the person has still to see. */
import { config, now } from '../conditions/copy';
import { type Announcement, parseTextList } from '../conditions/records';
import { createDeviceRecord, appendRecentId } from '../device-record';

const CLOSED_KEPT = 100;

const record = createDeviceRecord('qz-notice', ({ closed }) => ({ closed: parseTextList(closed) }));
/** The ids that were shown since this start. */
export const shown = new Set<string>();

/** Those that are on, in the owner's order. */
export function list(at = now()): Announcement[] {
  const service = config()?.service;
  const all = service?.notices ?? (service?.notice ? [service.notice] : []);
  return all.filter(({ from, to }) => (from ?? -Infinity) <= at && at < (to ?? Infinity));
}

export function current(): Announcement | null {
  return list()[0] ?? null;
}

export function waiting(): Announcement | null {
  const { closed } = record.get();
  return list().find(({ id, mode }) => !shown.has(id) && (mode === 'always' || !closed.includes(id))) ?? null;
}

export function markAnnouncementClosed(id: string): void {
  record.change({ closed: appendRecentId(record.get().closed, id, CLOSED_KEPT) });
}

/** When one begins or ends next, by the server's clock; Infinity when nothing is planned. */
export function getNextAnnouncementChange(at = now()): number {
  const moments = [config()?.service?.nextAt, ...list(at).map(({ to }) => to)];
  return Math.min(...moments.map((moment) => (moment != null && moment > at ? moment : Infinity)));
}
