/** The fingerprint prompt of the Android app. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { stopAwayTimer } from './away-timer';
import { updateLockRecord, bio, on } from './pin-record';

/** "none": no finger is enrolled; "nohw": no sensor; "old": the system is; "off": this host has no prompt. */
export type BiometricStatus = 'ok' | 'none' | 'nohw' | 'old' | 'off';

/** On some phones the prompt pauses the app, and the return comes a moment after its answer. */
const AFTERMATH = 1500;
const LONGEST = 30_000;

let asking = false;
let endedAt = -Infinity;

export function bioStatus(): BiometricStatus {
  if (native.desktop || !native.has('bioStatus')) return 'off';
  return (native.sync('bioStatus') || 'nohw') as BiometricStatus;
}

export const canUnlockByFingerprint = (): boolean => bio() && bioStatus() === 'ok';
/**
 * Whether a return after so long is only the end of the prompt. It explains no longer absence than it may last: the
 * system ends a forgotten one at the return itself, just before that is told.
 */
export const isBackFromFingerprintPrompt = (away: number): boolean =>
  away < LONGEST && (asking || performance.now() - endedAt < AFTERMATH);

export async function askForFingerprint(line = T('Приложите палец к сканеру')): Promise<boolean> {
  if (asking) return false;
  asking = true;
  const { status } = await native.call('bioAuth', T('Вход в Jovimar'), line, T('Ввести код'));
  asking = false;
  endedAt = performance.now();
  // Whoever gave a finger is here, however late the return is told.
  if (status === 1) stopAwayTimer();
  return status === 1;
}

/** Answers whether the setting now stands as asked. */
export async function setBio(wanted: boolean): Promise<boolean> {
  if (!wanted) return updateLockRecord({ bio: false });
  if (!on() || bioStatus() !== 'ok') return false;
  return (await askForFingerprint(T('Подтвердите, чтобы входить по отпечатку'))) && updateLockRecord({ bio: true });
}
