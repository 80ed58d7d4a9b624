/**
 * Keeps a signed-in device synchronised. The leader tab checks regularly while its page is visible, and listens to the
 * server's event stream.
 */
import { emit, on } from '../../foundation/bus';
import { store } from '../../foundation/store';
import { MERGE_BASE_PREFIXES } from '../sync/merge-base-store';
import { getAccountRecord } from '../client/account-record';
import { DiarySynchroniser } from '../sync/diary-synchroniser';
import { isDiarySyncEnabled, syncPorts } from './sync-ports';
import { listenForBackupRevisions } from './backup-event-stream';

const DELAY_AFTER_ACCOUNT_CHANGE = 50;
const buildSettings = globalThis as { QZ_CLOUD_POLL_MS?: unknown };

export const diarySynchroniser: DiarySynchroniser = new DiarySynchroniser(syncPorts, check);

let pollTimer: ReturnType<typeof setInterval> | undefined;
let eventStream: { identity: string; stop(): void } | null = null;

function stopStream(): void {
  eventStream?.stop();
  eventStream = null;
}

/** Stops the regular checks, the scheduled sync pass and the event stream. */
export function stopLiveSync(): void {
  diarySynchroniser.session.unschedulePass();
  clearInterval(pollTimer);
  pollTimer = undefined;
  stopStream();
}

/**
 * Called regularly in every tab, because any tab may have become the leader. The leader synchronises the diary, unless
 * its page is hidden or the synchronisation pauses after a failure.
 */
function pollOnce(): void {
  if (document.hidden || diarySynchroniser.isBackingOff()) startLiveSync();
  else void check();
}

/**
 * Starts the regular checks, and also the event stream if this tab is the leader and online. Stops both if nobody is
 * signed in.
 */
export function startLiveSync(): void {
  const identity = syncPorts.account.getSessionId();
  if (!identity) return stopLiveSync();
  if (typeof document === 'undefined') return;
  pollTimer ??= setInterval(pollOnce, Number(buildSettings.QZ_CLOUD_POLL_MS ?? 15_000));
  const shouldListen = store.leads() && navigator.onLine;
  if (!shouldListen || eventStream?.identity !== identity) stopStream();
  if (shouldListen)
    eventStream ??= {
      identity,
      stop: listenForBackupRevisions(({ rev }) => diarySynchroniser.handleAnnouncedRevision(rev)),
    };
}

/** Runs one sync pass: uploads changes and downloads a newer copy. Never fails. */
function check(): Promise<void> {
  startLiveSync();
  return diarySynchroniser.check();
}

/**
 * Synchronises the diary, for example when the app has started, has become active again or is online again. Automatic
 * changes of the diary wait for this, a few seconds at most.
 */
export function syncBeforeAutomaticEdits(): Promise<void> {
  diarySynchroniser.initialSync.restart();
  return check();
}

/**
 * Deletes the stored merge bases of other accounts. Those of the signed-in account stay or, if nobody is signed in,
 * those of the account that was signed in last.
 */
async function deleteMergeBasesOfOtherAccounts(): Promise<void> {
  const names = await store.bigNames('qz-cloud-');
  const { user, former } = getAccountRecord();
  const ownNames = MERGE_BASE_PREFIXES.map((prefix) => prefix + (user?.id ?? former?.user));
  for (const name of names) {
    if (MERGE_BASE_PREFIXES.some((prefix) => name.startsWith(prefix)) && !ownNames.includes(name))
      void store.clearBig(name);
  }
}

on('server:account', () => {
  void deleteMergeBasesOfOtherAccounts();
  if (!isDiarySyncEnabled()) return stopLiveSync();
  if (!syncPorts.account.getState().initialized) return;
  startLiveSync();
  diarySynchroniser.session.schedulePass(DELAY_AFTER_ACCOUNT_CHANGE);
});

// The account record was changed by another tab, which has been the leader meanwhile. Decisions of this tab's running
// jobs are outdated.
on('aux:changed', (name) => {
  if (name !== 'qz-account') return;
  diarySynchroniser.session.cancelJobs();
  emit('cloud');
});

// This listener is registered before that of the price updates, so that they wait for the synchronisation.
on('net:online', () => void syncBeforeAutomaticEdits());
globalThis.addEventListener?.('offline', stopStream);
