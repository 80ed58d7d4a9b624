/** Requests the service state regularly and reports changes to the rest of the app. */
import { server } from '../../account/server';
import type { EpochMilliseconds } from '../../diary/types';
import type { ResponseError } from '../../foundation/net';
import { route } from '../../foundation/network/route';
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { ignoreFailure } from '../../foundation/time/waiting';
import { isRecord } from '../../foundation/type-guards';
import { config, now } from '../conditions/copy';
import { CHECK_DELAY_MARGIN } from '../conditions/events';
import { parseServiceState } from '../conditions/records';
import { fetchConditionsIfOutdated, fetchConditions, setService } from '../conditions/refresh';
import { current, list, getNextAnnouncementChange } from './announcements';
import { down, clearMaintenanceRefusal, maintenance, recordMaintenanceRefusal } from './maintenance';
import { enableNotices, resetShownNotices, show } from './sheets';

/** After so long in the background, announcements are shown as at a new start. */
const AWAY = 30 * MINUTE;
const POLL = MINUTE;
const ON_RETURN = 5 * SECOND;
/** The longest delay that `setTimeout` supports, in milliseconds. */
const LONGEST_WAIT = 2_147_483_000;
/**
 * The server responds to these paths even during a maintenance, so a response doesn't mean that the maintenance has
 * ended.
 */
const ALWAYS_OPEN = ['/health', '/config', '/app/latest', '/service', '/support/telegram', '/auth/'];

const page = globalThis as { QZ_NOTICE_POLL_MS?: number; QZ_SVC_POLL_MS?: number };

let signature: string | null = null;
let poll: ReturnType<typeof setInterval> | undefined;
let loop: ReturnType<typeof setInterval> | undefined;
let nextTimer: ReturnType<typeof setTimeout> | undefined;
let checking = false;
let checkedAt: EpochMilliseconds | null = null;
let pausedAt: EpochMilliseconds | null = null;

/** During a maintenance, prices are requested directly from the exchanges first. */
function steerMarket(): void {
  route.pausedUntil = down() ? Date.now() + 2 * POLL : 0;
}

async function pollStep(): Promise<void> {
  if (document.hidden) return;
  steerMarket();
  await fetchConditions(true);
  if (config()?.service?.maintenance === null) clearMaintenanceRefusal();
  changed();
}

function planNext(): void {
  clearTimeout(nextTimer);
  const wait = getNextAnnouncementChange() - now() + CHECK_DELAY_MARGIN;
  if (wait <= LONGEST_WAIT) nextTimer = setTimeout(() => document.hidden || void check().then(changed), wait);
}

function changed(): void {
  planNext();
  const state = maintenance();
  const seen = JSON.stringify([state, list().map(({ id }) => id)]);
  if (seen === signature) return;
  signature = seen;
  steerMarket();
  if (state) poll ??= setInterval(() => void pollStep(), page.QZ_NOTICE_POLL_MS || POLL);
  else {
    clearInterval(poll);
    poll = undefined;
  }
  QZ.emit('notice', { maintenance: state, notice: current() });
  show();
}

function take(response: unknown): boolean {
  const service = isRecord(response) && response['same'] !== true ? parseServiceState(response) : null;
  if (!service?.rev) {
    // The conditions that the last service state announced may not have been fetched because of an error.
    fetchConditionsIfOutdated();
    return false;
  }
  const ended = !service.maintenance && clearMaintenanceRefusal();
  const stored = setService(service);
  if (ended) changed();
  return stored;
}

/** Requests the service state. Returns whether it has changed, and never throws. */
export async function check(): Promise<boolean> {
  const cfg = config();
  if (checking || !server.enabled() || !cfg) return false;
  checking = true;
  checkedAt = Date.now();
  const query = cfg.service?.rev ? `?rev=${encodeURIComponent(cfg.service.rev)}` : '';
  try {
    return take(await server.request('GET', `/service${query}`, null, { timeout: 10_000 }));
  } catch (error) {
    // An older server without this path sends the service state together with the conditions.
    if ((error as ResponseError).status === 404) void fetchConditions();
    return false;
  } finally {
    checking = false;
  }
}

/**
 * Called after every successful response of the app server and after every request refused because of a maintenance.
 */
export function heard(error: ResponseError | null, path: string): void {
  if (error?.code === 'maintenance') {
    const wasDown = down();
    recordMaintenanceRefusal(error.body);
    if (!wasDown) changed();
  } else if (!error && !ALWAYS_OPEN.some((open) => path.startsWith(open)) && clearMaintenanceRefusal()) {
    void fetchConditions(true);
    changed();
  }
}

function askSignIns(force: boolean): void {
  ignoreFailure(server.checkSignIns(force));
}

/** If the app was started offline, there are no conditions yet, so they are fetched first. */
function loopStep(): void {
  if (!document.hidden) void (config() ? check() : fetchConditions(true));
}

/** Starts the regular requests. Called when the app has started. */
export function start(): void {
  enableNotices();
  signature = null;
  changed();
  void check();
  loop ??= setInterval(loopStep, page.QZ_SVC_POLL_MS || MINUTE);
  askSignIns(true);
}

export function onPause(): void {
  pausedAt = Date.now();
}

export function onResume(): void {
  if (pausedAt !== null && isOlderThan(pausedAt, AWAY + 1)) resetShownNotices();
  pausedAt = null;
  if (loop === undefined) return;
  // Announcements may have begun or ended meanwhile without a change of the service state.
  changed();
  show();
  if (isOlderThan(checkedAt, ON_RETURN)) void check();
  askSignIns(false);
}

QZ.on('cond', changed);
