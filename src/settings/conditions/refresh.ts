/** Keeps the stored conditions up to date and emits an event when something that users see has changed. */
import { server } from '../../account/server';
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { config, copy, CONDITIONS_FILE, now } from './copy';
import { banners, getNextCheckDelay } from './events';
import { parseConditions, parseServiceState } from './records';
import { getSeason } from './visibility';

const FRESH = 30 * MINUTE;

let timer: ReturnType<typeof setTimeout> | undefined;
let fetching: Promise<boolean> | null = null;
/** The state that was last reported to the rest of the app; null before the start. */
let last: string | null = null;

/** A text that changes when something that users see may have changed. It is only compared, never read. */
export function sig(): string {
  const cfg = config();
  if (!cfg) return '';
  return JSON.stringify([
    Object.keys(cfg.items).toSorted(),
    banners().map(({ id }) => id),
    cfg.service,
    getSeason(cfg),
  ]);
}

/** The revision is included because showing or hiding an item may change nothing else. */
function stateNow(): string {
  return `${config()?.rev} ${sig()}`;
}

function tellChange(): void {
  if (last !== null && last !== stateNow()) QZ.emit('cond', { tick: true });
}

function plan(): void {
  clearTimeout(timer);
  timer = setTimeout(step, getNextCheckDelay(config()?.events ?? [], now()));
}

function step(): void {
  tellChange();
  if (isOlderThan(copy.get().at, FRESH)) void fetchConditions(true);
  else plan();
}

/** Stores the conditions from a response and returns whether anything has changed. */
function take(response: unknown, sentAt: number): boolean {
  const cfg = parseConditions(response);
  if (!cfg) return false;
  const at = Date.now();
  const before = stateNow();
  // The server's time is assumed to be from halfway between request and response.
  const skew = cfg.at === null ? copy.get().skew : Math.round(cfg.at - (sentAt + at) / 2);
  copy.change({ cfg, skew, at });
  return stateNow() !== before;
}

async function ask(): Promise<boolean> {
  const sentAt = Date.now();
  const response = await server.request('GET', '/config', null, { timeout: 12_000 }).catch(() => null);
  fetching = null;
  const changed = take(response, sentAt);
  plan();
  if (changed) QZ.emit('cond', { fetched: true });
  return changed;
}

/**
 * Fetches the conditions if they are older than 30 minutes or `force` is set. Returns whether anything has changed, and
 * never throws.
 */
export function fetchConditions(force = false): Promise<boolean> {
  if (!server.enabled() || !(force || isOlderThan(copy.get().at, FRESH))) return Promise.resolve(false);
  return (fetching ??= ask());
}

/** Fetches the conditions if the service state announces a newer revision. */
export function fetchConditionsIfOutdated(): void {
  const cfg = config();
  const announcedRevision = cfg?.service?.cond ?? null;
  if (announcedRevision !== null && announcedRevision !== cfg?.rev) void fetchConditions(true);
}

/** Stores the service state and returns whether it has changed. */
export function setService(data: unknown): boolean {
  const cfg = config();
  const service = parseServiceState(data);
  if (!cfg || !service) return false;
  const changed = JSON.stringify(service) !== JSON.stringify(cfg.service);
  if (changed) copy.change({ cfg: { ...cfg, service } });
  fetchConditionsIfOutdated();
  if (changed) QZ.emit('cond', { service: true });
  return changed;
}

/** Every start requests the conditions. The stored copy only serves until the response arrives. */
export function start(): void {
  last = stateNow();
  plan();
  void fetchConditions(true);
}

export function onResume(): void {
  tellChange();
  void fetchConditions();
}

QZ.on('cond', () => {
  last = stateNow();
});
// Another browser tab has stored newer conditions, so this tab's own request wouldn't report a change.
QZ.on('aux:changed', (name) => {
  if (name !== CONDITIONS_FILE || last === null) return;
  tellChange();
  plan();
});
// A pending request belongs to the former session, so another one follows it.
QZ.on('server:account', () => void Promise.resolve(fetching).then(() => fetchConditions(true)));
