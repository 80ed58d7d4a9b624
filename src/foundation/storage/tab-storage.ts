/** The tab that this page is, in the browser or the host that it runs in. */
import { T } from '../i18n';
import { native } from '../native';
import { QZ } from '../qz';
import { reload } from '../reload';
import { toast } from '../ui/toasts';
import { browserTabs } from './browser-tabs';
import { copyNumber } from './copy';
import { tellDamaged } from './damaged';
import { openDisk, smallStorage } from './disk';
import { hostFiles } from './host-files';
import { diary } from './ports';
import { TabStorage } from './tab/tab';

/** In another tab a newer app has started. This page becomes one too, once all that was entered here is on the disk. */
async function becomeNewer(): Promise<void> {
  if (tabStorage.saves.tryFlush() && (await tabStorage.shelf.settled())) reload.now();
}

export const tabStorage: TabStorage = new TabStorage({
  diary,
  host: () => (native.available ? hostFiles : null),
  tabs: browserTabs,
  disk: { small: smallStorage, open: () => openDisk(() => void becomeNewer()), lastNumber: copyNumber },
  person: {
    looks: () => !globalThis.document?.getElementById('splash'),
    tellUnsaved: () => toast(T('Не удалось сохранить портфель'), 'err'),
    tellDamaged,
  },
  page: {
    reload: () => reload.now(),
    reloads: () => reload.wanted,
    diaryFollowed: () => QZ.emit('diary:followed'),
    fileChanged: (name) => QZ.emit('aux:changed', name),
  },
});
