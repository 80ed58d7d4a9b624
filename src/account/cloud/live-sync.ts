/** What keeps a signed-in device listening: a poll while the page is seen, and the server's stream in the tab that leads. */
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

export function stop(): void {
  sync.session.unschedule();
  clearInterval(poll);
  poll = undefined;
  stopStream();
}

/** In every tab, as any may have become the leader since the last turn. */
function turn(): void {
  if (document.hidden || sync.resting()) start();
  else void check();
}

/** Starts what is missing, and stops what this tab has no business with any more. */
export function start(): void {
  const identity = syncPorts.account.identity();
  if (!identity) return stop();
  if (typeof document === 'undefined') return;
  poll ??= setInterval(turn, Number(build.QZ_CLOUD_POLL_MS ?? 15_000));
  const wanted = store.leads() && navigator.onLine;
  if (!wanted || stream?.identity !== identity) stopStream();
  if (wanted) stream ??= { identity, stop: watchBackups(({ rev }) => sync.heard(rev)) };
}

/** One round of the copy: what waits goes up, a newer copy is noticed. Never fails. */
function check(): Promise<void> {
  start();
  return sync.check();
}

/** The app has started, or has come back to the screen. */
export function look(): Promise<void> {
  sync.firstLook.again();
  return check();
}

/** Only the account that this diary last agreed with can go on from them. */
async function dropOthersCopies(): Promise<void> {
  const names = await store.bigNames('qz-cloud-');
  const { user, former } = account();
  const own = MERGE_BASE_PREFIXES.map((prefix) => prefix + (user?.id ?? former?.user));
  for (const name of names) {
    if (MERGE_BASE_PREFIXES.some((prefix) => name.startsWith(prefix)) && !own.includes(name)) void store.clearBig(name);
  }
}

QZ.on('server:account', () => {
  void dropOthersCopies();
  if (!enabled()) return stop();
  if (!syncPorts.account.state().initialized) return;
  start();
  sync.session.schedule(AFTER_ACCOUNT_CHANGE);
});

// Another tab has led meanwhile: what a job of this one decided is out of date.
QZ.on('aux:changed', (name) => {
  if (name !== 'qz-account') return;
  sync.session.endJobs();
  QZ.emit('cloud');
});

// Before the price loop hears of it.
QZ.on('net:online', () => void look());
globalThis.addEventListener?.('offline', stopStream);
