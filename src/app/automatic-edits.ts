/**
 * Decides whether the app may change the diary without the user now, for example to close days, fill orders or read
 * accounts.
 */
import { QZ } from '../foundation/qz';
import { sleep } from '../foundation/time/waiting';

const CHECK_INTERVAL_MS = 200;

/**
 * Whether the app may change the diary without the user now. After a start or a sleep, it first has to check what other
 * devices have changed, which takes a few seconds at most.
 */
export function areAutomaticDiaryEditsAllowed(): boolean {
  return QZ.cloud?.hasLooked() ?? true;
}

export async function waitUntilAutomaticDiaryEditsAllowed(): Promise<void> {
  while (!areAutomaticDiaryEditsAllowed()) await sleep(CHECK_INTERVAL_MS);
}
