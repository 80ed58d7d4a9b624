/** What the app writes into the diary without being asked: it closes days, fires alerts, fills orders, reads accounts. */
import { QZ } from '../foundation/qz';
import { pause } from '../foundation/time/waiting';

const LOOK_MS = 200;

/** Not before a device that was away has seen what its person did elsewhere. That takes a few seconds at most. */
export function isAutomaticWorkAllowed(): boolean {
  return QZ.cloud?.hasLooked() ?? true;
}

export async function whenAutomaticWorkAllowed(): Promise<void> {
  while (!isAutomaticWorkAllowed()) await pause(LOOK_MS);
}
