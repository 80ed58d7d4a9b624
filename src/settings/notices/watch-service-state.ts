/** Requests the server's maintenance and announcements regularly, and reports changes to the rest of the app. */
import { server } from '../../account/server';
import type { EpochMilliseconds } from '../../diary/types';
import type { ResponseError } from '../../foundation/net';
import { route } from '../../foundation/network/route';
import { emit, on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { ignoreFailure } from '../../foundation/time/waiting';
import { isRecord } from '../../foundation/type-guards';
import { getServerOwnerSettings, getServerTime } from '../conditions/stored-conditions';
import { CHECK_DELAY_MARGIN } from '../conditions/events';
import { parseMaintenanceAndAnnouncements } from '../conditions/parse-conditions';
import {
  refreshServerOwnerSettingsIfRevised,
  refreshServerOwnerSettings,
  updateMaintenanceAndAnnouncements,
} from '../conditions/refresh';
import { getCurrentAnnouncement, listCurrentAnnouncements, getNextAnnouncementChangeTime } from './announcements';
import {
  isServerClosedForMaintenance,
  clearMaintenanceRefusal,
  getCurrentMaintenance,
  recordMaintenanceRefusal,
} from './maintenance';
import { enableNoticeSheets, forgetNoticesShownSinceStart, showNextNotice } from './notice-sheets';

/** After this time in the background, maintenance and announcements are shown again as at a start of the app. */
const RESTART_AFTER = 30 * MINUTE;
const MAINTENANCE_POLL_INTERVAL = MINUTE;
const MIN_AGE_ON_RESUME = 5 * SECOND;
/** The longest delay that `setTimeout` supports, in milliseconds, rounded down to whole seconds. */
const MAX_TIMEOUT = 2_147_483_000;
/**
 * The server may respond to requests with these paths even during maintenance, so a response doesn't mean that the
 * maintenance has ended.
 */
const PATHS_OPEN_DURING_MAINTENANCE = ['/health', '/config', '/app/latest', '/service', '/support/telegram', '/auth/'];

const page = globalThis as { QZ_NOTICE_POLL_MS?: number; QZ_SVC_POLL_MS?: number };

let lastSignature: string | null = null;
let maintenanceTimer: ReturnType<typeof setInterval> | undefined;
let serviceTimer: ReturnType<typeof setInterval> | undefined;
let announcementTimer: ReturnType<typeof setTimeout> | undefined;
let isChecking = false;
let checkedAt: EpochMilliseconds | null = null;
let pausedAt: EpochMilliseconds | null = null;

/**
 * During a maintenance, makes requests for market data go directly to their sources first, unless the user has chosen
 * the route through the app server.
 */
function updateMarketRoute(): void {
  route.pausedUntil = isServerClosedForMaintenance() ? Date.now() + 2 * MAINTENANCE_POLL_INTERVAL : 0;
}

async function pollMaintenance(): Promise<void> {
  if (document.hidden) return;
  updateMarketRoute();
  await refreshServerOwnerSettings(true);
  if (getServerOwnerSettings()?.service?.maintenance === null) clearMaintenanceRefusal();
  handleStateChange();
}

function scheduleNextAnnouncement(): void {
  clearTimeout(announcementTimer);
  const wait = getNextAnnouncementChangeTime() - getServerTime() + CHECK_DELAY_MARGIN;
  if (wait <= MAX_TIMEOUT)
    announcementTimer = setTimeout(() => document.hidden || void checkServiceState().then(handleStateChange), wait);
}

function handleStateChange(): void {
  scheduleNextAnnouncement();
  const state = getCurrentMaintenance();
  const seen = JSON.stringify([state, listCurrentAnnouncements().map(({ id }) => id)]);
  if (seen === lastSignature) return;
  lastSignature = seen;
  updateMarketRoute();
  if (state)
    maintenanceTimer ??= setInterval(() => void pollMaintenance(), page.QZ_NOTICE_POLL_MS || MAINTENANCE_POLL_INTERVAL);
  else {
    clearInterval(maintenanceTimer);
    maintenanceTimer = undefined;
  }
  emit('notice', { maintenance: state, notice: getCurrentAnnouncement() });
  showNextNotice();
}

function storeMaintenanceAndAnnouncements(response: unknown): boolean {
  const service = isRecord(response) && response['same'] !== true ? parseMaintenanceAndAnnouncements(response) : null;
  if (!service?.rev) {
    // An earlier request for the server's changed settings may have failed, so they are requested again if they are
    // still outdated.
    refreshServerOwnerSettingsIfRevised();
    return false;
  }
  const ended = !service.maintenance && clearMaintenanceRefusal();
  const stored = updateMaintenanceAndAnnouncements(service);
  if (ended) handleStateChange();
  return stored;
}

/** Requests the server's current maintenance and announcements. Returns whether they have changed, and never throws. */
export async function checkServiceState(): Promise<boolean> {
  const cfg = getServerOwnerSettings();
  if (isChecking || !server.enabled() || !cfg) return false;
  isChecking = true;
  checkedAt = Date.now();
  const query = cfg.service?.rev ? `?rev=${encodeURIComponent(cfg.service.rev)}` : '';
  try {
    return storeMaintenanceAndAnnouncements(await server.request('GET', `/service${query}`, null, { timeout: 10_000 }));
  } catch (error) {
    // An older server without this path sends the service state together with its other settings.
    if ((error as ResponseError).status === 404) void refreshServerOwnerSettings();
    return false;
  } finally {
    isChecking = false;
  }
}

/**
 * Updates the app's maintenance state after a request to the app server. `error` is null if the request succeeded.
 * Otherwise it is the error with which the server refused the request because of maintenance.
 */
export function updateMaintenanceStateAfterRequest(error: ResponseError | null, path: string): void {
  if (error?.code === 'maintenance') {
    const wasDown = isServerClosedForMaintenance();
    recordMaintenanceRefusal(error.body);
    if (!wasDown) handleStateChange();
  } else if (
    !error &&
    !PATHS_OPEN_DURING_MAINTENANCE.some((open) => path.startsWith(open)) &&
    clearMaintenanceRefusal()
  ) {
    void refreshServerOwnerSettings(true);
    handleStateChange();
  }
}

function checkSignIns(force: boolean): void {
  ignoreFailure(server.checkSignIns(force));
}

/**
 * Requests the server's maintenance and announcements, unless the page is hidden. If the app has never received the
 * server's settings, requests these instead, because they contain both.
 */
function pollMaintenanceAndAnnouncements(): void {
  if (!document.hidden) void (getServerOwnerSettings() ? checkServiceState() : refreshServerOwnerSettings(true));
}

/** Starts to check for maintenance, announcements and new sign-ins. Called when the app has started. */
export function startServiceStateChecks(): void {
  enableNoticeSheets();
  lastSignature = null;
  handleStateChange();
  void checkServiceState();
  serviceTimer ??= setInterval(pollMaintenanceAndAnnouncements, page.QZ_SVC_POLL_MS || MINUTE);
  checkSignIns(true);
}

export function pauseNotices(): void {
  pausedAt = Date.now();
}

export function resumeNotices(): void {
  if (pausedAt !== null && isOlderThan(pausedAt, RESTART_AFTER + 1)) forgetNoticesShownSinceStart();
  pausedAt = null;
  if (serviceTimer === undefined) return;
  // Announcements may have begun or ended meanwhile without a change of the service state.
  handleStateChange();
  showNextNotice();
  if (isOlderThan(checkedAt, MIN_AGE_ON_RESUME)) void checkServiceState();
  checkSignIns(false);
}

on('cond', handleStateChange);
