/** Changes that the app makes to the diary by itself: it closes days, fires alerts, fills orders and reads accounts. */
import { QZ } from '../foundation/qz';
import { pause } from '../foundation/time/waiting';

const CHECK_INTERVAL_MS = 200;

/**
 * Whether the app may change the diary by itself. After a start or a sleep it first has to check what other devices
 * have changed, which takes a few seconds at most.
 */
export function areAutomaticDiaryEditsAllowed(): boolean {
  return QZ.cloud?.hasLooked() ?? true;
}

export async function waitUntilAutomaticDiaryEditsAllowed(): Promise<void> {
  while (!areAutomaticDiaryEditsAllowed()) await pause(CHECK_INTERVAL_MS);
}
