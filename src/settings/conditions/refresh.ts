/**
 * Keeps the conditions up to date: the stored copy of the server's settings for what users see. Emits an event when
 * something that users see has changed.
 */
import { server } from '../../account/server';
import { emit, on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { getServerOwnerSettings, storedOwnerSettings, CONDITIONS_RECORD, getServerTime } from './stored-conditions';
import { listCurrentBanners, getDelayUntilEventCheck } from './events';
import { parseServerOwnerSettings, parseMaintenanceAndAnnouncements } from './parse-conditions';
import { getThemeSeasonOrDefault } from './visibility';

const MAX_AGE = 30 * MINUTE;

let timer: ReturnType<typeof setTimeout> | undefined;
let pendingFetch: Promise<boolean> | null = null;
/** The result of `getCurrentState` when the rest of the app was last told about a change; null before the start. */
let lastState: string | null = null;

/**
 * Returns a text that callers compare with an earlier one to detect changes. It covers banners, maintenance,
 * announcements, the season, and which themes and features have settings on the server. It doesn't cover whether a
 * theme or feature is hidden.
 */
export function getServerOwnerSettingsSignature(): string {
  const cfg = getServerOwnerSettings();
  if (!cfg) return '';
  return JSON.stringify([
    Object.keys(cfg.items).toSorted(),
    listCurrentBanners().map(({ id }) => id),
    cfg.service,
    getThemeSeasonOrDefault(cfg),
  ]);
}

/**
 * Returns a text that changes whenever users may see something different, for example a new banner. The text combines
 * `getServerOwnerSettingsSignature` with the revision of the server's settings, which also changes when a theme or
 * feature is hidden.
 */
function getCurrentState(): string {
  return `${getServerOwnerSettings()?.rev} ${getServerOwnerSettingsSignature()}`;
}

function emitChange(): void {
  if (lastState !== null && lastState !== getCurrentState()) emit('cond', { tick: true });
}

function scheduleCheck(): void {
  clearTimeout(timer);
  timer = setTimeout(runCheck, getDelayUntilEventCheck(getServerOwnerSettings()?.events ?? [], getServerTime()));
}

function runCheck(): void {
  emitChange();
  if (isOlderThan(storedOwnerSettings.get().at, MAX_AGE)) void refreshServerOwnerSettings(true);
  else scheduleCheck();
}

/**
 * Stores the settings from a response of the server. These settings control what users see, for example announcements.
 * Returns whether anything has changed.
 */
function storeConditions(response: unknown, sentAt: number): boolean {
  const cfg = parseServerOwnerSettings(response);
  if (!cfg) return false;
  const at = Date.now();
  const before = getCurrentState();
  // The server's time is assumed to be from halfway between request and response.
  const skew = cfg.at === null ? storedOwnerSettings.get().skew : Math.round(cfg.at - (sentAt + at) / 2);
  storedOwnerSettings.change({ cfg, skew, at });
  return getCurrentState() !== before;
}

async function requestConditions(): Promise<boolean> {
  const sentAt = Date.now();
  const response = await server.request('GET', '/config', null, { timeout: 12_000 }).catch(() => null);
  pendingFetch = null;
  const changed = storeConditions(response, sentAt);
  scheduleCheck();
  if (changed) emit('cond', { fetched: true });
  return changed;
}

/**
 * Requests the server's settings for what users see if the stored ones are older than 30 minutes or `force` is set.
 * Returns whether anything has changed, and never throws.
 */
export function refreshServerOwnerSettings(force = false): Promise<boolean> {
  if (!server.enabled() || !(force || isOlderThan(storedOwnerSettings.get().at, MAX_AGE)))
    return Promise.resolve(false);
  return (pendingFetch ??= requestConditions());
}

/** Requests the server's settings for what users see if the server has announced another revision of them. */
export function refreshServerOwnerSettingsIfRevised(): void {
  const cfg = getServerOwnerSettings();
  const announcedRevision = cfg?.service?.cond ?? null;
  if (announcedRevision !== null && announcedRevision !== cfg?.rev) void refreshServerOwnerSettings(true);
}

/**
 * Stores the server's maintenance and announcements, and returns whether they have changed. If the server announces a
 * new revision of its settings for what users see, these settings are requested, too. Before the app has received these
 * settings for the first time, this function does nothing and returns false.
 */
export function updateMaintenanceAndAnnouncements(data: unknown): boolean {
  const cfg = getServerOwnerSettings();
  const service = parseMaintenanceAndAnnouncements(data);
  if (!cfg || !service) return false;
  const changed = JSON.stringify(service) !== JSON.stringify(cfg.service);
  if (changed) storedOwnerSettings.change({ cfg: { ...cfg, service } });
  refreshServerOwnerSettingsIfRevised();
  if (changed) emit('cond', { service: true });
  return changed;
}

/**
 * Starts updating the server's settings that decide what users see, such as themes and announcements. They are
 * requested at every start of the app. Until the response arrives, the stored copy is used.
 */
export function startServerOwnerSettingsUpdates(): void {
  lastState = getCurrentState();
  scheduleCheck();
  void refreshServerOwnerSettings(true);
}

export function refreshServerOwnerSettingsOnResume(): void {
  emitChange();
  void refreshServerOwnerSettings();
}

on('cond', () => {
  lastState = getCurrentState();
});
// Another browser tab has stored newer settings from the server. This tab's own request wouldn't report them as a
// change, so the change is announced here.
on('aux:changed', (name) => {
  if (name !== CONDITIONS_RECORD || lastState === null) return;
  emitChange();
  scheduleCheck();
});
// After a sign-in or a sign-out, a pending request still belongs to the previous session, so another request follows
// it.
on('server:account', () => void Promise.resolve(pendingFetch).then(() => refreshServerOwnerSettings(true)));
