/** Syncs the open portfolio with its account regularly while the app is open. */
import { app } from '../../app/app';
import { isAutomaticWorkAllowed } from '../../app/automatic-work';
import type { AccountLink } from '../../diary/types';
import { on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { ignoreFailure } from '../../foundation/time/waiting';
import { isTransient, isRateLimited } from '../link/errors';
import { retired } from '../link/exchanges';
import { link } from '../link/link';
import { keyFor } from '../vault/keys';
import { busy, isReadingStopped, stopOtherReadings, sync } from './sync';

/** The minimum time between two automatic syncs, also after a failure. */
export const EVERY = 5 * MINUTE;
const AFTER_MS = { start: 2500, 'portfolio:changed': 300, 'win:resume': 1500, line: 1500 };

let timer: ReturnType<typeof setTimeout> | undefined;
/** Whether the last sync may have failed because of the connection. */
let missesLine = false;
/** When the connection was restored after such a failure. Failures before that time don't delay the next sync. */
let lineBackAt = 0;

export function stop(): void {
  clearTimeout(timer);
}

function rests({ lastOk = 0, errAt = 0 }: AccountLink): boolean {
  const hasReconnected = errAt > lastOk && errAt <= lineBackAt;
  return !hasReconnected && (!isOlderThan(lastOk, EVERY) || !isOlderThan(errAt, EVERY));
}

/** Starts a sync if it is due, and schedules the next check. Errors are only shown on the connection's card. */
export function auto(): void {
  stop();
  timer = setTimeout(auto, MINUTE);
  const accountLink = link();
  if (!accountLink || busy() || app.paused || app.background() || retired(accountLink.ex)) return;
  if (isReadingStopped(accountLink) || (accountLink.err === 'nokey' && !keyFor(accountLink))) return;
  if (rests(accountLink)) return;
  if (isAutomaticWorkAllowed()) return ignoreFailure(sync());
  stop();
  timer = setTimeout(auto, SECOND);
}

function lineIsBack(): void {
  if (!missesLine) return;
  missesLine = false;
  lineBackAt = Date.now();
  setTimeout(auto, AFTER_MS.line);
}

/** Starts the automatic syncs and listens for events that make one due. */
export function start(): void {
  on('api:error', (error) => void (missesLine = isTransient(error) && !isRateLimited(error)));
  on('net:online', lineIsBack);
  on('server:conn', (answers) => answers && lineIsBack());
  on('portfolio:changed', stopOtherReadings);
  for (const event of ['portfolio:changed', 'win:resume'] as const) on(event, () => setTimeout(auto, AFTER_MS[event]));
  setTimeout(auto, AFTER_MS.start);
}
