/**
 * Delays the changes that the app makes to the diary without the user, such as closing days, filling orders and reading
 * accounts.
 */
import { QZ } from '../foundation/qz';
import { pause } from '../foundation/time/waiting';

const CHECK_INTERVAL_MS = 200;

/**
 * Whether the app may change the diary without the user now. After a start or a sleep, it first has to check what other
 * devices have changed, which takes a few seconds at most.
 */
export function areAutomaticDiaryEditsAllowed(): boolean {
  return QZ.cloud?.hasLooked() ?? true;
}

export async function waitUntilAutomaticDiaryEditsAllowed(): Promise<void> {
  while (!areAutomaticDiaryEditsAllowed()) await pause(CHECK_INTERVAL_MS);
}
