/**
 * Parses the conditions, which are the server's settings for what users see, and the service state, which consists of
 * maintenance and announcements. Parts with an invalid structure are left out.
 */
import type { EpochMilliseconds } from '../../diary/types';
import { isRecord, stringOrEmpty } from '../../foundation/type-guards';

export interface ScheduledEvent {
  id: string;
  title: string;
  text: string;
  /** When the event begins, by the server's clock. */
  from: EpochMilliseconds;
  /** When the event ends, by the server's clock. */
  to: EpochMilliseconds;
  banner: boolean;
  /** The ids of the themes and features that the event is about. */
  free: string[];
}

export interface Maintenance {
  on: true;
  text: string;
  until: EpochMilliseconds | null;
  /** Whether this account can use the server during the maintenance, as administrators can. */
  bypass: boolean;
}

export interface Announcement {
  id: string;
  title: string;
  text: string;
  kind: 'info' | 'warn' | 'good';
  /** "always" shows the announcement at every start. With any other value it is shown until the user closes it. */
  mode: string;
  /** Null if the announcement has no set beginning. */
  from: EpochMilliseconds | null;
  /** When the announcement ends. Null if it has no set end. */
  to: EpochMilliseconds | null;
}

type Revision = string | number | null;

export interface MaintenanceAndAnnouncements {
  maintenance: Maintenance | null;
  /** The announcement of an older server, which sends a single one instead of the list `notices`. */
  notice: Announcement | null;
  notices: Announcement[] | null;
  /** When the next announcement begins, by the server's clock. Null if none is planned. */
  nextAt: EpochMilliseconds | null;
  rev: Revision;
  /**
   * The latest revision of the server's settings for what users see. If the stored settings have another revision, the
   * app requests them again.
   */
  cond: Revision;
}

export interface OwnerSettings {
  rev: Revision;
  at: EpochMilliseconds | null;
  items: Record<string, unknown>;
  events: ScheduledEvent[];
  season: string;
  service: MaintenanceAndAnnouncements | null;
}

/** The latest moment that a `Date` can represent. */
const MAX_TIMESTAMP = 8.64e15;

export function parseTimestamp(value: unknown): EpochMilliseconds | null {
  return typeof value === 'number' && Math.abs(value) < MAX_TIMESTAMP ? value : null;
}

export function parseTextList(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((one) => typeof one === 'string') : [];
}

function parseRevision(value: unknown): Revision {
  return typeof value === 'string' || typeof value === 'number' ? value : null;
}

function parseList<Item>(value: unknown, parse: (one: unknown) => Item | null): Item[] | null {
  return Array.isArray(value) ? value.flatMap((one) => parse(one) ?? []) : null;
}

function readEvent(data: unknown): ScheduledEvent | null {
  if (!isRecord(data)) return null;
  const { id, title, text, banner, free } = data;
  const [from, to] = [parseTimestamp(data['from']), parseTimestamp(data['to'])];
  if (!stringOrEmpty(id) || typeof title !== 'string' || from === null || to === null) return null;
  return {
    id: stringOrEmpty(id),
    title,
    text: stringOrEmpty(text),
    from,
    to,
    banner: banner === true,
    free: parseTextList(free),
  };
}

function readAnnouncement(data: unknown): Announcement | null {
  if (!isRecord(data)) return null;
  const { id, title, text, kind, mode, from, to } = data;
  if (
    !stringOrEmpty(id) ||
    !stringOrEmpty(text) ||
    [from, to].some((end) => end != null && parseTimestamp(end) === null)
  )
    return null;
  return {
    id: stringOrEmpty(id),
    title: stringOrEmpty(title),
    text: stringOrEmpty(text),
    kind: kind === 'warn' || kind === 'good' ? kind : 'info',
    mode: stringOrEmpty(mode),
    from: parseTimestamp(from) || null,
    to: parseTimestamp(to) || null,
  };
}

function readMaintenance(data: unknown): Maintenance | null {
  if (!isRecord(data) || data['on'] !== true) return null;
  const { text, until, bypass } = data;
  return { on: true, text: stringOrEmpty(text), until: parseTimestamp(until) || null, bypass: bypass === true };
}

export function parseMaintenanceAndAnnouncements(data: unknown): MaintenanceAndAnnouncements | null {
  if (!isRecord(data)) return null;
  return {
    maintenance: readMaintenance(data['maintenance']),
    notice: readAnnouncement(data['notice']),
    notices: parseList(data['notices'], readAnnouncement),
    nextAt: parseTimestamp(data['nextAt']) || null,
    rev: parseRevision(data['rev']) || null,
    cond: parseRevision(data['cond']),
  };
}

export function parseServerOwnerSettings(data: unknown): OwnerSettings | null {
  if (!isRecord(data) || !isRecord(data['items'])) return null;
  return {
    rev: parseRevision(data['rev']),
    at: parseTimestamp(data['at']),
    items: data['items'],
    events: parseList(data['events'], readEvent) ?? [],
    season: stringOrEmpty(data['season']),
    service: parseMaintenanceAndAnnouncements(data['service']),
  };
}
