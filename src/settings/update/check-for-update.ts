/** Asks the app server for the newest version and notifies the user if it is newer than the installed one. */
import { server } from '../../account/server';
import { state } from '../../app/state';
import type { EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import type { ResponseError } from '../../foundation/net';
import { emit } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { HOUR } from '../../foundation/time/durations';
import { isRecord, stringOrEmpty } from '../../foundation/type-guards';
import { parseTimestamp } from '../conditions/parse-conditions';
import { createDeviceRecord } from '../device-record';
import { type UpdateBuild, isWindowsInstallerUrl, isNewerBuild, parseUpdateBuild } from './versions';
import './update.css';
import { toast } from '../../foundation/ui/toasts';
import { $$ } from '../../foundation/ui/elements';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';

export const CHECK_INTERVAL = HOUR;
/**
 * The file with the version of the last update that the user was notified of. The Android app also writes this file,
 * because it checks for updates in the background, too.
 */
const NOTIFIED_FILE = 'update-notified.json';
const NOTIFICATION_ID = '4205';
const RETRY_MS = 1200;

export interface UpdateCheckRecord {
  /** When the app last checked for updates successfully. Null if it never has. */
  checkedAt: EpochMilliseconds | null;
  latest: UpdateBuild | null;
  /** The version of the latest update that the user was notified of. Empty if there was none. */
  told: string;
}

export const updateRecord = createDeviceRecord<UpdateCheckRecord>('qz-update', ({ checkedAt, latest, told }) => ({
  checkedAt: parseTimestamp(checkedAt),
  latest: parseUpdateBuild(latest),
  told: stringOrEmpty(told),
}));

let pendingRequest: Promise<void> | null = null;
let hasFailed = false;

export function getInstalledVersion(): { version: string; code: number } {
  return { version: state.version, code: Number(state.info.versionCode) || 0 };
}

export function isNewerThanInstalled(build: UpdateBuild | null): boolean {
  return isNewerBuild(build, getInstalledVersion());
}

export function getAvailableUpdate(): UpdateBuild | null {
  const { latest } = updateRecord.get();
  return latest && isWindowsInstallerUrl(latest.url) === native.desktop && isNewerThanInstalled(latest) ? latest : null;
}

/** Whether the native host can install the update itself. It needs a checksum to verify the file. */
export function canInstallInApp(build: UpdateBuild): boolean {
  return native.has('downloadUpdate') && build.sha256 !== '';
}

export function hasLastUpdateCheckSucceeded(): boolean {
  return updateRecord.get().checkedAt !== null && !hasFailed;
}

/**
 * While an update is available, shows a dot and the new version in the app's menu; otherwise hides them. Also emits the
 * event `update`.
 */
export function showUpdateBadges(): void {
  const build = getAvailableUpdate();
  for (const dot of $$('.upd-dot')) dot.hidden = !build;
  for (const badge of $$('[data-update]')) {
    badge.hidden = !build;
    badge.textContent = build ? T('Доступна {v}', { v: build.version }) : '';
    badge.parentElement?.classList.toggle('has-update', build !== null);
  }
  emit('update', build);
}

function notify(build: UpdateBuild): void {
  const title = T('Вышла Jovimar {v}', { v: build.version });
  const body = canInstallInApp(build) ? T('Нажмите, чтобы скачать и установить') : T('Меню → «Обновление»');
  if (native.has('notifyKind')) native.sync('notifyKind', NOTIFICATION_ID, title, body, 'update');
  else native.sync('notify', NOTIFICATION_ID, title, body);
}

/** Shows a message as soon as no sheet is open, so that it doesn't disturb the user in a sheet. */
function showToastWhenNoSheetIsOpen(text: string): void {
  if (isSheetOpen()) setTimeout(() => showToastWhenNoSheetIsOpen(text), RETRY_MS);
  else toast(text, '', 5000);
}

/** Notifies the user of a new version, once for each version. */
export function notifyOfUpdate(build: UpdateBuild | null): void {
  if (!build) return;
  const { version } = build;
  const android = native.available && !native.desktop;
  const toldByHost = android && stringOrEmpty(native.sync('readFile', NOTIFIED_FILE)).trim() === version;
  if (toldByHost || updateRecord.get().told === version) return;
  updateRecord.change({ told: version });
  if (android) native.sync('writeFile', NOTIFIED_FILE, version);
  if (native.available) notify(build);
  showToastWhenNoSheetIsOpen(T('Доступна версия {v} — меню → «Обновление»', { v: version }));
}

/**
 * Returns the newest version that the server offers. Null if its file is for another system: older servers offer the
 * Android file to the Windows program too. If the response is invalid, returns the version that was known before.
 */
function parseLatestBuild(response: unknown): UpdateBuild | null {
  if (isRecord(response) && isWindowsInstallerUrl(response['url']) === !native.desktop) return null;
  return parseUpdateBuild(response) ?? updateRecord.get().latest;
}

async function requestLatestBuild(): Promise<void> {
  try {
    const path = `/app/latest${native.desktop ? '?platform=windows' : ''}`;
    const response = await server.request('GET', path, null, { timeout: 12_000 });
    updateRecord.change({ checkedAt: Date.now(), latest: parseLatestBuild(response) });
    hasFailed = false;
    notifyOfUpdate(getAvailableUpdate());
  } catch (error) {
    // Status 404 means that there is no version to download, which isn't an error.
    hasFailed = (error as ResponseError).status !== 404;
    if (hasFailed) throw error;
    updateRecord.change({ checkedAt: Date.now(), latest: null });
  } finally {
    pendingRequest = null;
    showUpdateBadges();
  }
}

/**
 * Returns the newer version, or null if there is none. The server is asked only if its last response is more than an
 * hour old. With `force` it is asked in any case, and an error is thrown if the request fails.
 */
export async function checkForUpdate(force = false): Promise<UpdateBuild | null> {
  if (server.enabled() && (force || isOlderThan(updateRecord.get().checkedAt, CHECK_INTERVAL))) {
    pendingRequest ??= requestLatestBuild();
    await (force ? pendingRequest : pendingRequest.catch(() => {}));
  }
  return getAvailableUpdate();
}
