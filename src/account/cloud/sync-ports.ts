/** Gives the synchroniser access to the app's account, server, diary, storage, clock and page. */
import { getOpenDiary } from '../../diary/opening/open-diary';
import { pf } from '../../app/pf';
import { quarantinePortfolioFile } from '../../diary/registry/portfolio-files';
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { downloadBackup, uploadBackup } from '../client/backup-requests';
import { getAccountRecord, saveAccountRecord, isUserSignedIn, getSignedInUser } from '../client/account-record';
import { createErrorWithCode, createInvalidResponseError } from '../server-error';
import { decryptJson, encryptJson } from '../encryption/seal';
import { copySharedDataToAllPortfolios } from '../merge/merge';
import { fetchOwnAccount } from '../session/recent-sign-ins';
import type { AccountPort, ClockPort, DiaryPort, PagePort, SyncPorts, ServerPort } from '../sync/ports';
import { ensureSyncState } from '../sync/sync-state';
import { createBackup, getBackupDataWithoutCopying, listPortfoliosMissingInBackup } from './backup-object';
import { getSyncErrorText } from './sync-error-text';
import { $ } from '../../foundation/ui/elements';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';

const MAX_IDLE_WAIT = 4000;
const buildSettings = globalThis as { QZ_CLOUD_DELAY_MS?: unknown; QZ_CLOUD_RETRY_MS?: unknown };

export function isDiarySyncEnabled(): boolean {
  return isUserSignedIn() && Boolean(getAccountRecord().key);
}

const accountPort: AccountPort = {
  getSessionId: () =>
    isDiarySyncEnabled() ? [getSignedInUser()?.id, getAccountRecord().token, getAccountRecord().key].join(':') : '',
  getUserId: () => getSignedInUser()?.id || 'account',
  isLeader: () => store.leads() && getOpenDiary() !== null,
  getState: () => ensureSyncState(getAccountRecord()),
  save: saveAccountRecord,
};

const server: ServerPort = {
  async fetchLatestRevision() {
    const accountState = await fetchOwnAccount();
    // Without this check a broken response would look as if the account had no copy.
    if (!accountState?.user) throw createInvalidResponseError();
    return accountState.backup;
  },
  push: uploadBackup,
  pull: downloadBackup,
  seal: (value) => encryptJson(getAccountRecord().key ?? '', value),
  open: (data) => decryptJson(getAccountRecord().key ?? '', data),
  errorText: getSyncErrorText,
};

const diary: DiaryPort = {
  getLiveData: getBackupDataWithoutCopying,
  createBackup,
  listPortfolioIds: () => (store.loadAux('portfolios') ? pf.list().map(({ id }) => id) : null),
  isWritten: store.isKept,
  async replace(copy, options) {
    try {
      // A portfolio whose file can't be read is in no recovery copy, so its file is moved aside instead of being
      // overwritten.
      const areQuarantined = listPortfoliosMissingInBackup(getBackupDataWithoutCopying()).every(({ id }) =>
        quarantinePortfolioFile(id),
      );
      if (!areQuarantined || !QZ.forms?.applyBackup) throw new Error(T('Не удалось сохранить портфель'));
      await QZ.forms.applyBackup(copySharedDataToAllPortfolios(copy), { cloud: true, ...options });
    } catch (error) {
      throw createErrorWithCode('not_applied', getErrorMessage(error));
    }
  },
};

const clock: ClockPort = {
  now: () => Date.now(),
  startTimer(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
  runWhenIdle(run) {
    if (typeof requestIdleCallback === 'undefined') return clock.startTimer(0, run);
    const asked = requestIdleCallback(run, { timeout: MAX_IDLE_WAIT });
    return () => cancelIdleCallback(asked);
  },
};

function calm(): boolean {
  if (typeof document === 'undefined') return true;
  const isTyping = document.activeElement?.matches('input, textarea, select');
  const isDragging = QZ.opsDrag?.() ?? $('.dragging');
  return !(isTyping || isDragging || isSheetOpen() || QZ.setup?.isOpen());
}

const locked = (): boolean => Boolean(QZ.lock?.isLocked());

/**
 * The session and revision of the conflict whose sheet was last opened automatically. The sheet doesn't open again for
 * the same conflict.
 */
let lastOfferedConflict = '';
const buildConflictKey = (rev: unknown): string => `${accountPort.getSessionId()} ${String(rev)}`;

/**
 * Prevents the sheet of the current conflict from opening automatically. Called after a sign-in, which opens this sheet
 * itself.
 */
export function markSyncConflictAsShown(): void {
  lastOfferedConflict = buildConflictKey(accountPort.getState().conflict?.rev);
}

const getWaitingConflict = () =>
  isDiarySyncEnabled() && globalThis.document?.hidden === false && accountPort.getState().conflict;

function offerChoice(): void {
  const conflict = getWaitingConflict();
  // The sheet isn't opened during the splash screen, which would cover it.
  if (!conflict || !calm() || locked() || $('#splash')) return;
  const conflictKey = buildConflictKey(conflict.rev);
  if (conflictKey === lastOfferedConflict) return;
  lastOfferedConflict = conflictKey;
  setTimeout(() => getWaitingConflict() && QZ.forms?.cloudChoice?.());
}

const page: PagePort = { canReplaceDiary: calm, isLocked: locked, reportChange: () => emit('cloud'), offerChoice };

export const syncPorts: SyncPorts = {
  account: accountPort,
  server,
  diary,
  storage: store,
  clock,
  page,
  getDelays: () => ({
    pass: Number(buildSettings.QZ_CLOUD_DELAY_MS ?? 1500),
    retry: Number(buildSettings.QZ_CLOUD_RETRY_MS ?? 5000),
  }),
};
