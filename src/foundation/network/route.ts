/**
 * Records the response times and failures of the two routes to a data source: direct, and through the app server's
 * relay. They decide which route the next request tries first.
 */
import { isOlderThan, isCoolingDown } from '../time/age';
import { MINUTE, SECOND } from '../time/durations';
import { getDeviceSettings } from '../device-settings';
import { clamp } from '../helpers';
import { getBackoffDelay } from '../time/waiting';
import { canRequestThroughRelay } from './hosts';
import { QZ } from '../qz';

export type NetworkRoute = 'server' | 'direct';
export type NetworkRouteMode = 'auto' | NetworkRoute;
export interface RoutePlan {
  first: NetworkRoute;
  /**
   * If a request has no response after this many milliseconds, it is also sent by the other of the two routes: through
   * the server or directly.
   */
  delay: number;
}

interface ResponseTimes {
  /** The moving average of the response times through the relay, in milliseconds; 0 when unknown. */
  server: number;
  /** The moving average of the response times of direct requests, in milliseconds; 0 when unknown. */
  direct: number;
  /** When a request was last sent by both routes at once to measure their response times. */
  at: number;
}

/**
 * For how long a data source isn't requested after its first failure. This back-off is short, because a single late
 * response is no outage.
 */
const FIRST_BACKOFF_MS = 5 * SECOND;
const MAX_BACKOFF_MS = 30 * MINUTE;

/** Returns the URL's host name, or an empty text for a URL that isn't HTTP. */
export function getUrlHost(url: string): string {
  return /^https?:\/\/([^/?#]*)/.exec(url)?.[1] ?? '';
}

function mode(): NetworkRouteMode {
  const doc = QZ.engine?.get();
  const setting = doc && getDeviceSettings(doc).netRoute;
  return setting === 'server' || setting === 'direct' ? setting : 'auto';
}

function relayBase(): string | null {
  const base = QZ.server?.base();
  return base ? `${base}/v1/relay` : null;
}

function getResponseTimes(host: string): ResponseTimes {
  let times = route.hosts.get(host);
  if (!times) route.hosts.set(host, (times = { server: 0, direct: 0, at: 0 }));
  return times;
}

/** The delay in milliseconds after which a request is also sent by the other route. */
function hedgeMs(routeName: NetworkRoute): number {
  const mean = route.lat[routeName];
  return mean ? clamp(Math.round(2 * mean), 800, 3000) : 1500;
}

/**
 * Chooses whether a request is first sent directly or through the server's relay, and after which delay it is also sent
 * the other way. Now and then the delay is 0, to measure the response times of both.
 */
function plan(host: string, now: number): RoutePlan {
  const times = getResponseTimes(host);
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
  /**
   * The end of the relay's cooldown after a failure, in milliseconds since 1970. During a route's cooldown the other
   * route is preferred.
   */
  relayDownUntil: 0,
  relayFails: 0,
  /** The end of the direct route's cooldown after a failure, by host name of the data source. */
  directDown: new Map<string, number>(),
  directFails: new Map<string, number>(),
  /**
   * Data sources from which the relay couldn't get data, or for which a rate limit refused a request through the relay,
   * by host name: the time until which requests to them are sent directly first, if possible.
   */
  hostSkip: new Map<string, number>(),
  /**
   * Data sources that couldn't be reached by any available route, by host name: the end of the back-off, and the number
   * of failures in a row. If the user has chosen a single route in the settings, only this route was tried.
   */
  silent: new Map<string, { until: number; times: number }>(),
  /**
   * The time until which requests are sent directly first, if possible, because the app server is in maintenance. In
   * milliseconds since 1970; 0 if there is no maintenance.
   */
  pausedUntil: 0,
  /** The route by which a data source last responded. Null before the first response. */
  last: null as NetworkRoute | null,
  /** The moving average of each route's response times for all requests, in milliseconds; 0 when unknown. */
  lat: { server: 0, direct: 0 },
  /** The response times of each data source, by host name. */
  hosts: new Map<string, ResponseTimes>(),
  mode,
  relayBase,
  hedgeMs,
  plan,
  relayable: (url: string): boolean => mode() !== 'direct' && canRequestThroughRelay(url) && relayBase() !== null,
};

function updateMovingAverage(old: number, sample: number, weight: number): number {
  return old ? weight * old + (1 - weight) * sample : sample;
}

function recordResponseTime(routeName: NetworkRoute, durationMs: number, host: string): void {
  const times = getResponseTimes(host);
  route.lat[routeName] = updateMovingAverage(route.lat[routeName], durationMs, 0.8);
  times[routeName] = updateMovingAverage(times[routeName], durationMs, 0.7);
}

/** Whether requests to the URL's data source are paused, because no available route could reach it. */
export function isDataSourceUnreachable(url: string): boolean {
  return isCoolingDown(route.silent.get(getUrlHost(url))?.until, MAX_BACKOFF_MS);
}

/**
 * Starts a data source's back-off, which is longer after each failure in a row. Does nothing while a back-off is
 * running, so simultaneous failures count once.
 */
export function markDataSourceUnreachable(url: string): void {
  if (!canRequestThroughRelay(url) || isDataSourceUnreachable(url)) return;
  const times = (route.silent.get(getUrlHost(url))?.times ?? 0) + 1;
  route.silent.set(getUrlHost(url), {
    until: Date.now() + getBackoffDelay(FIRST_BACKOFF_MS, times - 1, MAX_BACKOFF_MS),
    times,
  });
}

/**
 * Ends every back-off once one unreachable data source responds again, because the cause was probably the connection.
 */
function markReachable(host: string): void {
  if (route.silent.has(host)) route.silent.clear();
}

export function recordDirectRequestSuccess(dataSourceHost: string, durationMs: number): void {
  markReachable(dataSourceHost);
  route.directDown.delete(dataSourceHost);
  route.directFails.delete(dataSourceHost);
  // Requests to the app server itself don't count as direct requests to a data source.
  if (canRequestThroughRelay(`https://${dataSourceHost}/`)) route.last = 'direct';
  recordResponseTime('direct', durationMs, dataSourceHost);
}

export function recordDirectRequestFailure(dataSourceHost: string): void {
  const fails = (route.directFails.get(dataSourceHost) ?? 0) + 1;
  route.directFails.set(dataSourceHost, fails);
  route.directDown.set(dataSourceHost, Date.now() + getBackoffDelay(MINUTE, fails - 1, 60 * MINUTE));
}

export function recordRelayRequestSuccess(dataSourceHost: string, durationMs: number): void {
  markReachable(dataSourceHost);
  route.relayFails = 0;
  route.relayDownUntil = 0;
  route.last = 'server';
  route.hostSkip.delete(dataSourceHost);
  recordResponseTime('server', durationMs, dataSourceHost);
}

export function recordRelayRequestFailure(): void {
  route.relayFails++;
  route.relayDownUntil = Date.now() + getBackoffDelay(30_000, route.relayFails - 1, 5 * MINUTE);
}

export function recordSourceUnreachableByRelay(sourceHost: string): void {
  route.hostSkip.set(sourceHost, Date.now() + 3 * MINUTE);
}

/**
 * Ends the cooldowns after failed requests, both for the app server's relay and for direct requests to data sources.
 * Also ends the back-offs of all data sources. The relay's cooldowns for single data sources and for maintenance
 * continue.
 */
export function resetRouteCooldowns(): void {
  route.relayDownUntil = 0;
  route.relayFails = 0;
  route.directDown.clear();
  route.silent.clear();
}

/**
 * Deletes the cooldowns, failures and response times of both routes after a change of the network. The relay's cooldown
 * for maintenance continues, because maintenance doesn't depend on the network.
 */
export function resetRouteCooldownsAndStatistics(): void {
  resetRouteCooldowns();
  route.directFails.clear();
  route.hostSkip.clear();
  route.hosts.clear();
  route.lat.server = 0;
  route.lat.direct = 0;
}
