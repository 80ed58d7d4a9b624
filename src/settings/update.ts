/** Keeps the app up to date: looks for a newer version, notifies the user once and lets the native host install it. */
import { native } from '../foundation/native';
import { QZ } from '../foundation/qz';
import { MINUTE } from '../foundation/time/durations';
import {
  getAvailableUpdate,
  checkForUpdate,
  getInstalledVersion,
  CHECK_INTERVAL,
  isNewerThanInstalled,
  showUpdateBadges,
  updateRecord,
  notifyOfUpdate,
} from './update/check-for-update';
import {
  installUpdate,
  installState,
  startInstaller,
  handleDownloadProgress,
  isUpdateDownloaded,
  downloadUpdateInBrowser,
  describeDownloadError,
} from './update/install';
import { openUpdateSheet } from './update/update-sheet';
import { compareVersions } from './update/versions';

const FIRST_CHECK_MS = 4000;
/**
 * The delay before the update sheet opens if the user has started the app by clicking the notification of a new
 * version.
 */
const SHEET_DELAY_MS = 1500;

function start(): void {
  const { latest } = updateRecord.get();
  // If the latest known version is already installed, the native host can delete the downloaded file.
  if (latest && !isNewerThanInstalled(latest)) native.sync('clearUpdate');
  showUpdateBadges();
  setTimeout(() => void checkForUpdate(), FIRST_CHECK_MS);
  setInterval(() => void checkForUpdate(), CHECK_INTERVAL + MINUTE);
  if (native.sync('takeAction') === 'update') setTimeout(openUpdateSheet, SHEET_DELAY_MS);
}

function onResume(): void {
  const waited = installState.waitPermission;
  installState.waitPermission = false;
  if (waited && isUpdateDownloaded()) startInstaller();
  else void checkForUpdate();
}

export const update = {
  start,
  onResume,
  check: checkForUpdate,
  available: getAvailableUpdate,
  isNewer: isNewerThanInstalled,
  cmp: compareVersions,
  current: getInstalledVersion,
  mark: showUpdateBadges,
  tell: notifyOfUpdate,
  sheet: openUpdateSheet,
  install: installUpdate,
  viaBrowser: downloadUpdateInBrowser,
  why: describeDownloadError,
  state: updateRecord.get,
  get waitPermission(): boolean {
    return installState.waitPermission;
  },
};

QZ.update = update;
QZ.onUpdateProgress = handleDownloadProgress;
