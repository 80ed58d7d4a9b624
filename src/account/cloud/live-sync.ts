/**
 * Keeps a signed-in device synchronised: every tab checks regularly while its page is visible, and the leader tab
 * listens to the server's event stream.
 */
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { MERGE_BASE_PREFIXES } from '../sync/merge-base-store';
import { account } from '../client/account-record';
import { Synchroniser } from '../sync/synchroniser';
import { enabled, syncPorts } from './sync-ports';
import { watchBackups } from './backup-event-stream';

const AFTER_ACCOUNT_CHANGE = 50;
const build = globalThis as { QZ_CLOUD_POLL_MS?: unknown };

export const sync: Synchroniser = new Synchroniser(syncPorts, check);

let poll: ReturnType<typeof setInterval> | undefined;
let stream: { identity: string; stop(): void } | null = null;

function stopStream(): void {
  stream?.stop();
  stream = null;
}

/** Stops the regular checks and the event stream. */
export function stop(): void {
  sync.session.unschedule();
  clearInterval(poll);
  poll = undefined;
  stopStream();
}

/** Runs in every tab, because any of them may have become the leader since the last check. */
function turn(): void {
  if (document.hidden || sync.resting()) start();
  else void check();
}

/** Starts the regular checks and the event stream where this tab needs them, and stops them where it doesn't. */
export function start(): void {
  const identity = syncPorts.account.identity();
  if (!identity) return stop();
  if (typeof document === 'undefined') return;
  poll ??= setInterval(turn, Number(build.QZ_CLOUD_POLL_MS ?? 15_000));
  const shouldListen = store.leads() && navigator.onLine;
  if (!shouldListen || stream?.identity !== identity) stopStream();
  if (shouldListen) stream ??= { identity, stop: watchBackups(({ rev }) => sync.heard(rev)) };
}

/** Runs one sync pass: uploads changes and downloads a newer copy. Never fails. */
function check(): Promise<void> {
  start();
  return sync.check();
}

/** Synchronises after the app has started or become active again. Until then, automatic changes of the diary wait. */
export function look(): Promise<void> {
  sync.firstLook.again();
  return check();
}

/** Deletes stored merge bases of other accounts. Only the account that was synchronised last can use its merge base. */
async function dropOthersCopies(): Promise<void> {
  const names = await store.bigNames('qz-cloud-');
  const { user, former } = account();
  const ownNames = MERGE_BASE_PREFIXES.map((prefix) => prefix + (user?.id ?? former?.user));
  for (const name of names) {
    if (MERGE_BASE_PREFIXES.some((prefix) => name.startsWith(prefix)) && !ownNames.includes(name))
      void store.clearBig(name);
  }
}

QZ.on('server:account', () => {
  void dropOthersCopies();
  if (!enabled()) return stop();
  if (!syncPorts.account.state().initialized) return;
  start();
  sync.session.schedule(AFTER_ACCOUNT_CHANGE);
});

// The account record was changed by another tab, which has been the leader meanwhile. Decisions of this tab's running
// jobs are outdated.
QZ.on('aux:changed', (name) => {
  if (name !== 'qz-account') return;
  sync.session.endJobs();
  QZ.emit('cloud');
});

// Registered before the price updates listen to this event, so that they wait for the synchronisation.
QZ.on('net:online', () => void look());
globalThis.addEventListener?.('offline', stopStream);
