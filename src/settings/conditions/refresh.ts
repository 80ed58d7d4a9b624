/** Keeps the copy fresh, and tells the app when what people see has changed. */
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
/** The state that the listeners know; null before the start. */
let last: string | null = null;

/** Only ever compared with another one. */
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

/** An item that was shown or hidden moves nothing but the revision. */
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

/** Answers whether anything changed. */
function take(answer: unknown, sent: number): boolean {
  const cfg = parseConditions(answer);
  if (!cfg) return false;
  const at = Date.now();
  const before = stateNow();
  // The server read its clock halfway between the question and the answer.
  const skew = cfg.at === null ? copy.get().skew : Math.round(cfg.at - (sent + at) / 2);
  copy.change({ cfg, skew, at });
  return stateNow() !== before;
}

async function ask(): Promise<boolean> {
  const sent = Date.now();
  const answer = await server.request('GET', '/config', null, { timeout: 12_000 }).catch(() => null);
  fetching = null;
  const changed = take(answer, sent);
  plan();
  if (changed) QZ.emit('cond', { fetched: true });
  return changed;
}

/** Whether what people see has changed. Never fails. */
export function fetchConditions(force = false): Promise<boolean> {
  if (!server.enabled() || !(force || isOlderThan(copy.get().at, FRESH))) return Promise.resolve(false);
  return (fetching ??= ask());
}

/** When the service state names newer conditions than the copy holds, they are fetched. */
export function fetchConditionsIfOutdated(): void {
  const cfg = config();
  const named = cfg?.service?.cond ?? null;
  if (named !== null && named !== cfg?.rev) void fetchConditions(true);
}

/** True when the state is another one now. */
export function setService(given: unknown): boolean {
  const cfg = config();
  const service = parseServiceState(given);
  if (!cfg || !service) return false;
  const changed = JSON.stringify(service) !== JSON.stringify(cfg.service);
  if (changed) copy.change({ cfg: { ...cfg, service } });
  fetchConditionsIfOutdated();
  if (changed) QZ.emit('cond', { service: true });
  return changed;
}

/** The stored copy only draws the first frame: every start asks. */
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
// Another tab of the browser has asked first: to this one the server will say that nothing is new.
QZ.on('aux:changed', (name) => {
  if (name !== CONDITIONS_FILE || last === null) return;
  tellChange();
  plan();
});
// A question under way belongs to the session before, and its answer is dropped.
QZ.on('server:account', () => void Promise.resolve(fetching).then(() => fetchConditions(true)));
