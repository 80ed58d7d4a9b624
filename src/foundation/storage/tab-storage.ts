/** Creates the diary's storage for this page and connects it to the browser or the native host. */
import { T } from '../i18n';
import { native } from '../native';
import { emit } from '../bus';
import { reload } from '../reload';
import { toast } from '../ui/toasts';
import { browserTabs } from './browser-tabs';
import { readLatestWriteNumberFromLocalStorage } from './local-copy';
import { showDamagedFileMessage } from './show-damaged-file-message';
import { openDiaryStorage, localStorageDisk } from './disk';
import { hostFiles } from './host-files';
import { getDiaryForStorage } from './diary-port';
import { DiaryStorage } from './tab/diary-storage';

/**
 * Reloads this page after another tab has started a newer version of the app. The page isn't reloaded if its changes
 * can't be written to the disk first.
 */
async function reloadIntoNewVersion(): Promise<void> {
  if (tabStorage.saves.tryFlush() && (await tabStorage.browserFiles.waitUntilWritten())) reload.now();
}

export const tabStorage: DiaryStorage = new DiaryStorage({
  diary: getDiaryForStorage,
  host: () => (native.available ? hostFiles : null),
  tabs: browserTabs,
  disk: {
    initialDisk: localStorageDisk,
    open: () => openDiaryStorage(() => void reloadIntoNewVersion()),
    getLastWriteNumber: readLatestWriteNumberFromLocalStorage,
  },
  userMessages: {
    canSeeMessages: () => !globalThis.document?.getElementById('splash'),
    showSaveError: () => toast(T('Не удалось сохранить портфель'), 'err'),
    reportDamagedFile: showDamagedFileMessage,
  },
  page: {
    reload: () => reload.now(),
    isReloading: () => reload.isReloading,
    onDiarySynced: () => emit('diary:followed'),
    onRecordChanged: (name) => emit('aux:changed', name),
  },
});
