/** What the page has learnt about its two ways to a source: through the app's server, and straight. */
import { isOlderThan, isCoolingDown } from '../time/age';
import { MINUTE, SECOND } from '../time/durations';
import { clamp } from '../helpers';
import { getBackoffDelay } from '../time/waiting';
import { relayable as onTheList } from './hosts';
import { QZ } from '../qz';

export type NetworkRoute = 'server' | 'direct';
export type NetworkRouteMode = 'auto' | NetworkRoute;
export interface RoutePlan {
  first: NetworkRoute;
  /** How long the first way may stay alone, ms. */
  delay: number;
}

interface HostTimes {
  /** Running means of the answer time, ms; 0 = unknown. */
  server: number;
  direct: number;
  /** When both ways were last tried side by side. */
  at: number;
}

/** One late answer at a start is no outage. */
const FIRST_SILENCE = 5 * SECOND;
const LONGEST_SILENCE = 30 * MINUTE;

/** "" for an address that isn't of the web. */
export function getUrlHost(url: string): string {
  return /^https?:\/\/([^/?#]*)/.exec(url)?.[1] ?? '';
}

function mode(): NetworkRouteMode {
  const wish = QZ.engine?.get()?.settings.netRoute;
  return wish === 'server' || wish === 'direct' ? wish : 'auto';
}

function relayBase(): string | null {
  const base = QZ.server?.base();
  return base ? `${base}/v1/relay` : null;
}

function timesOf(host: string): HostTimes {
  let times = route.hosts.get(host);
  if (!times) route.hosts.set(host, (times = { server: 0, direct: 0, at: 0 }));
  return times;
}

function hedgeMs(way: NetworkRoute): number {
  const mean = route.lat[way];
  return mean ? clamp(Math.round(2 * mean), 800, 3000) : 1500;
}

/** Which way starts, and when the other one joins in. Now and then both start at once, so that both get measured. */
function plan(host: string, now: number): RoutePlan {
  const times = timesOf(host);
  const stale = !times.server || !times.direct || isOlderThan(times.at, 10 * MINUTE);
  if (stale && isOlderThan(times.at, MINUTE)) {
    times.at = now;
    return { first: 'server', delay: 0 };
  }
  if (times.direct && (!times.server || times.server > times.direct)) {
    return { first: 'direct', delay: clamp(Math.round(2.5 * times.direct), 600, 2500) };
  }
  return {
    first: 'server',
    delay: times.server ? clamp(Math.round(1.8 * times.server), 700, 2500) : hedgeMs('server'),
  };
}

export const route = {
  /** Until then (ms) the relay isn't asked first; so for the three below. */
  relayDownUntil: 0,
  relayFails: 0,
  directDown: new Map<string, number>(),
  directFails: new Map<string, number>(),
  /** The server said that it can't reach this source. */
  hostSkip: new Map<string, number>(),
  /** Sources that neither way has reached, and how often in a row. */
  silent: new Map<string, { until: number; times: number }>(),
  /** Set from outside while the app's servers are off for their users. */
  pausedUntil: 0,
  /** The way of the last answer. */
  last: null as NetworkRoute | null,
  lat: { server: 0, direct: 0 },
  hosts: new Map<string, HostTimes>(),
  mode,
  relayBase,
  hedgeMs,
  plan,
  relayable: (url: string): boolean => mode() !== 'direct' && onTheList(url) && relayBase() !== null,
};

function mean(old: number, sample: number, weight: number): number {
  return old ? weight * old + (1 - weight) * sample : sample;
}

function took(way: NetworkRoute, ms: number, host: string): void {
  const times = timesOf(host);
  route.lat[way] = mean(route.lat[way], ms, 0.8);
  times[way] = mean(times[way], ms, 0.7);
}

/** Whether a source is left alone for now. */
export function isUnreachable(url: string): boolean {
  return isCoolingDown(route.silent.get(getUrlHost(url))?.until, LONGEST_SILENCE);
}

/** Requests that were under way together count once. */
export function markUnreachable(url: string): void {
  if (!onTheList(url) || isUnreachable(url)) return;
  const times = (route.silent.get(getUrlHost(url))?.times ?? 0) + 1;
  route.silent.set(getUrlHost(url), {
    until: Date.now() + getBackoffDelay(FIRST_SILENCE, times - 1, LONGEST_SILENCE),
    times,
  });
}

/** One that was silent speaks again: so may the others. */
function reached(host: string): void {
  if (route.silent.has(host)) route.silent.clear();
}

export function recordDirectSuccess(host: string, ms: number): void {
  reached(host);
  route.directDown.delete(host);
  route.directFails.delete(host);
  // What the app's own server answers hasn't come straight from a source.
  if (onTheList(`https://${host}/`)) route.last = 'direct';
  took('direct', ms, host);
}

export function recordDirectFailure(host: string): void {
  const fails = (route.directFails.get(host) ?? 0) + 1;
  route.directFails.set(host, fails);
  route.directDown.set(host, Date.now() + getBackoffDelay(MINUTE, fails - 1, 60 * MINUTE));
}

export function recordRelaySuccess(host: string, ms: number): void {
  reached(host);
  route.relayFails = 0;
  route.relayDownUntil = 0;
  route.last = 'server';
  route.hostSkip.delete(host);
  took('server', ms, host);
}

export function relayFailed(): void {
  route.relayFails++;
  route.relayDownUntil = Date.now() + getBackoffDelay(30_000, route.relayFails - 1, 5 * MINUTE);
}

export function recordSourceFailure(host: string): void {
  route.hostSkip.set(host, Date.now() + 3 * MINUTE);
}

/** The device is back online: every way is worth a try again. */
export function resetCooldowns(): void {
  route.relayDownUntil = 0;
  route.relayFails = 0;
  route.directDown.clear();
  route.silent.clear();
}

/** Another network: nothing learnt on the old one holds. */
export function resetRouteStatistics(): void {
  resetCooldowns();
  route.directFails.clear();
  route.hostSkip.clear();
  route.hosts.clear();
  route.lat.server = 0;
  route.lat.direct = 0;
}
