/** What the owner's server says, read from an answer or from the device's copy of one. Whatever has a wrong shape is left out. */
import type { Ms } from '../../diary/types';
import { isRecord, textOr } from '../../foundation/untrusted';

export interface OwnersEvent {
  id: string;
  title: string;
  text: string;
  /** By the server's clock, as every moment here. */
  from: Ms;
  to: Ms;
  banner: boolean;
  /** The items that it concerns. */
  free: string[];
}

export interface Maintenance {
  on: true;
  text: string;
  until: Ms | null;
  /** This account is let through. */
  bypass: boolean;
}

export interface Announcement {
  id: string;
  title: string;
  text: string;
  kind: 'info' | 'warn' | 'good';
  /** "always" comes at every start, any other until it was closed once. */
  mode: string;
  /** Null leaves that end open. */
  from: Ms | null;
  to: Ms | null;
}

type Revision = string | number | null;

export interface Service {
  maintenance: Maintenance | null;
  /** From a server that has no list. */
  notice: Announcement | null;
  notices: Announcement[] | null;
  /** When the next announcement begins. */
  nextAt: Ms | null;
  rev: Revision;
  /** The revision of the conditions. */
  cond: Revision;
}

export interface Config {
  rev: Revision;
  at: Ms | null;
  items: Record<string, unknown>;
  events: OwnersEvent[];
  season: string;
  service: Service | null;
}

/** The last moment that a date can hold. */
const END_OF_TIME = 8.64e15;

export function momentOf(value: unknown): Ms | null {
  return typeof value === 'number' && Math.abs(value) < END_OF_TIME ? value : null;
}

export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((one) => typeof one === 'string') : [];
}

function revisionOf(value: unknown): Revision {
  return typeof value === 'string' || typeof value === 'number' ? value : null;
}

function listOf<Item>(value: unknown, read: (one: unknown) => Item | null): Item[] | null {
  return Array.isArray(value) ? value.flatMap((one) => read(one) ?? []) : null;
}

function readEvent(given: unknown): OwnersEvent | null {
  if (!isRecord(given)) return null;
  const { id, title, text, banner, free } = given;
  const [from, to] = [momentOf(given['from']), momentOf(given['to'])];
  if (!textOr(id) || typeof title !== 'string' || from === null || to === null) return null;
  return { id: textOr(id), title, text: textOr(text), from, to, banner: banner === true, free: textsOf(free) };
}

function readAnnouncement(given: unknown): Announcement | null {
  if (!isRecord(given)) return null;
  const { id, title, text, kind, mode, from, to } = given;
  if (!textOr(id) || !textOr(text) || [from, to].some((end) => end != null && momentOf(end) === null)) return null;
  return {
    id: textOr(id),
    title: textOr(title),
    text: textOr(text),
    kind: kind === 'warn' || kind === 'good' ? kind : 'info',
    mode: textOr(mode),
    from: momentOf(from) || null,
    to: momentOf(to) || null,
  };
}

function readMaintenance(given: unknown): Maintenance | null {
  if (!isRecord(given) || given['on'] !== true) return null;
  const { text, until, bypass } = given;
  return { on: true, text: textOr(text), until: momentOf(until) || null, bypass: bypass === true };
}

export function readService(given: unknown): Service | null {
  if (!isRecord(given)) return null;
  return {
    maintenance: readMaintenance(given['maintenance']),
    notice: readAnnouncement(given['notice']),
    notices: listOf(given['notices'], readAnnouncement),
    nextAt: momentOf(given['nextAt']) || null,
    rev: revisionOf(given['rev']) || null,
    cond: revisionOf(given['cond']),
  };
}

export function readConfig(given: unknown): Config | null {
  if (!isRecord(given) || !isRecord(given['items'])) return null;
  return {
    rev: revisionOf(given['rev']),
    at: momentOf(given['at']),
    items: given['items'],
    events: listOf(given['events'], readEvent) ?? [],
    season: textOr(given['season']),
    service: readService(given['service']),
  };
}
