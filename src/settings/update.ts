/** Keeps the app up to date: looks for a newer version, notifies the user once and lets the native host install it. */
import { native } from '../foundation/native';
import { QZ } from '../foundation/qz';
import { MINUTE } from '../foundation/time/durations';
import {
  available,
  check,
  current,
  CHECK_INTERVAL,
  isNewer,
  mark,
  updateRecord,
  tell,
} from './update/check-for-update';
import {
  install,
  installState,
  startInstaller,
  handleDownloadProgress,
  isUpdateDownloaded,
  viaBrowser,
  why,
} from './update/install';
import { sheet } from './update/update-sheet';
import { cmp } from './update/versions';

const FIRST_CHECK_MS = 4000;
/**
 * The delay before the update sheet opens if the user has started the app by clicking the notification of a new
 * version.
 */
const SHEET_DELAY_MS = 1500;

function start(): void {
  const { latest } = updateRecord.get();
  // If the latest known version is already installed, the native host can delete the downloaded file.
  if (latest && !isNewer(latest)) native.sync('clearUpdate');
  mark();
  setTimeout(() => void check(), FIRST_CHECK_MS);
  setInterval(() => void check(), CHECK_INTERVAL + MINUTE);
  if (native.sync('takeAction') === 'update') setTimeout(sheet, SHEET_DELAY_MS);
}

function onResume(): void {
  const waited = installState.waitPermission;
  installState.waitPermission = false;
  if (waited && isUpdateDownloaded()) startInstaller();
  else void check();
}

export const update = {
  start,
  onResume,
  check,
  available,
  isNewer,
  cmp,
  current,
  mark,
  tell,
  sheet,
  install,
  viaBrowser,
  why,
  state: updateRecord.get,
  get waitPermission(): boolean {
    return installState.waitPermission;
  },
};

QZ.update = update;
QZ.onUpdateProgress = handleDownloadProgress;
