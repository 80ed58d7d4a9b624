/** Keeps the app up to date: looks for a newer version, notifies the user once and lets the native host install it. */
import { native } from '../foundation/native';
import { QZ } from '../foundation/qz';
import { MINUTE } from '../foundation/time/durations';
import { available, check, current, EVERY, isNewer, mark, record, tell } from './update/check';
import { install, installState, installNow, updateDownloadProgress, ready, viaBrowser, why } from './update/install';
import { sheet } from './update/sheet';
import { cmp } from './update/versions';

const FIRST_CHECK_MS = 4000;
/** The delay before the sheet opens when the user has clicked the notification. */
const SHEET_MS = 1500;

function start(): void {
  const { latest } = record.get();
  // The update is installed, so the native host can delete its file.
  if (latest && !isNewer(latest)) native.sync('clearUpdate');
  mark();
  setTimeout(() => void check(), FIRST_CHECK_MS);
  setInterval(() => void check(), EVERY + MINUTE);
  if (native.sync('takeAction') === 'update') setTimeout(sheet, SHEET_MS);
}

function onResume(): void {
  const waited = installState.waitPermission;
  installState.waitPermission = false;
  if (waited && ready()) installNow();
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
  state: record.get,
  get waitPermission(): boolean {
    return installState.waitPermission;
  },
};

QZ.update = update;
QZ.onUpdateProgress = updateDownloadProgress;
