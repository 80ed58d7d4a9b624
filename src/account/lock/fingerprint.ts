/** The fingerprint prompt of the Android app. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { stopInactivityStopwatch } from './inactivity-stopwatch';
import { updatePinRecord, isFingerprintUnlockOn, isPinSet } from './pin-record';

/**
 * Whether the app can ask for a fingerprint. "none": no fingerprint is enrolled; "nohw": the device has no sensor;
 * "old": Android is too old; "off": the native host has no such prompt.
 */
export type BiometricStatus = 'ok' | 'none' | 'nohw' | 'old' | 'off';

/**
 * On some phones the fingerprint prompt makes the app inactive. After the prompt has ended, it can take up to this many
 * milliseconds until the app is reported as active again.
 */
const RETURN_DELAY_MS = 1500;
const MAX_PROMPT_MS = 30_000;

let isPromptOpen = false;
let promptEndedAt = -Infinity;

export function getFingerprintStatus(): BiometricStatus {
  if (native.desktop || !native.has('bioStatus')) return 'off';
  return (native.sync('bioStatus') || 'nohw') as BiometricStatus;
}

export const canUnlockByFingerprint = (): boolean => isFingerprintUnlockOn() && getFingerprintStatus() === 'ok';
/**
 * Whether the app was inactive only because of the fingerprint prompt. If the app was inactive for longer than a prompt
 * can last, the user was really away, and the result is false.
 */
export const isBackFromFingerprintPrompt = (awayMs: number): boolean =>
  awayMs < MAX_PROMPT_MS && (isPromptOpen || performance.now() - promptEndedAt < RETURN_DELAY_MS);

export async function askForFingerprint(message = T('Приложите палец к сканеру')): Promise<boolean> {
  if (isPromptOpen) return false;
  isPromptOpen = true;
  const { status } = await native.call('bioAuth', T('Вход в Jovimar'), message, T('Ввести код'));
  isPromptOpen = false;
  promptEndedAt = performance.now();
  // The user is present, so the time until the app is reported as active again doesn't count.
  if (status === 1) stopInactivityStopwatch();
  return status === 1;
}

/**
 * Turns unlocking by fingerprint on or off, and returns whether that succeeded. To turn it on, the user must confirm
 * with a fingerprint.
 */
export async function setFingerprintUnlock(isWanted: boolean): Promise<boolean> {
  if (!isWanted) return updatePinRecord({ bio: false });
  if (!isPinSet() || getFingerprintStatus() !== 'ok') return false;
  return (await askForFingerprint(T('Подтвердите, чтобы входить по отпечатку'))) && updatePinRecord({ bio: true });
}
