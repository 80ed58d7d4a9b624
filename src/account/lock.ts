/** Locks the app with a PIN. Only a hash of the PIN is stored, and only on this device. */
import { QZ } from '../foundation/qz';
import { paused, resumed, start } from './lock/auto-lock';
import { bioStatus, setBio } from './lock/fingerprint';
import { change, disable, setup } from './lock/pin-sheets';
import { AFTER, after, bio, on, pinLength, setAfter, verify } from './lock/pin-record';
import { isLocked, lockNow } from './lock/screen';

export const lock = {
  AFTER,
  on,
  bio,
  digits: pinLength,
  after,
  setAfter,
  verify,
  bioStatus,
  setBio,
  isLocked,
  lockNow,
  setup,
  change,
  disable,
  start,
  paused,
  resumed,
};

QZ.lock = lock;
