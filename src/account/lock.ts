/** Locks the app with a PIN. Only a hash of the PIN is stored, and only on this device. */
import { QZ } from '../foundation/qz';
import { startMeasuringInactivity, lockAfterInactivity, startAutoLock } from './lock/auto-lock';
import { getFingerprintStatus, setFingerprintUnlock } from './lock/fingerprint';
import { openPinChangeSheet, openPinRemovalSheet, openPinSetupSheet } from './lock/pin-sheets';
import {
  AUTO_LOCK_DELAYS,
  getAutoLockDelay,
  isFingerprintUnlockOn,
  isPinSet,
  pinLength,
  setAutoLockDelay,
  verifyPin,
} from './lock/pin-record';
import { isLocked, showLockScreen } from './lock/screen';

/**
 * `paused` and `resumed` work as a pair: the first starts a stopwatch, the second stops it,
 * compares the time with `after()`, which is in seconds, and may lock. `start` adds listeners that
 * call both, and adds them again at each further call.
 */
export const lock = {
  AFTER: AUTO_LOCK_DELAYS,
  on: isPinSet,
  bio: isFingerprintUnlockOn,
  digits: pinLength,
  after: getAutoLockDelay,
  setAfter: setAutoLockDelay,
  verify: verifyPin,
  bioStatus: getFingerprintStatus,
  setBio: setFingerprintUnlock,
  isLocked,
  lockNow: showLockScreen,
  setup: openPinSetupSheet,
  change: openPinChangeSheet,
  disable: openPinRemovalSheet,
  start: startAutoLock,
  paused: startMeasuringInactivity,
  resumed: lockAfterInactivity,
};

// Other code can reach the lock through `QZ` once this module has run.
QZ.lock = lock;
