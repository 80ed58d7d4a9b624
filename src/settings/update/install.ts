/** A newer build is downloaded and handed to the installer by the host; elsewhere its link is opened. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { openLink } from '../../foundation/network/open-link';
import { available, inApp } from './check';
import { toast } from '../../foundation/ui/toasts';

/** No byte has come for so long. */
const SILENCE_MS = 60_000;
/** In place of the reason that the host didn't give. */
const SILENT = 'silent';

export interface UpdateDownload {
  version: string;
  /** Bytes. */
  done: number;
  total: number;
  ready: boolean;
  /** The host's reason for a failure. */
  err: string | null;
}

export const installState = {
  download: null as UpdateDownload | null,
  /** The system wants the person's leave first; the installer starts again when they come back. */
  waitPermission: false,
  /** Set by the sheet while it is open. */
  onStep: (): void => {},
};

export function isDownloading(): boolean {
  const { download } = installState;
  return download !== null && !download.ready && download.err === null;
}

/** The file at hand is the version that is still offered. */
export function ready(): boolean {
  const { download } = installState;
  return download !== null && download.ready && download.version === available()?.version;
}

/** What came is no file that may be installed, by whichever way it comes. */
export function isInvalidUpdateFile(reason: string): boolean {
  return /^(?:sha256|size|package$|signature$|older$)/.test(reason);
}

export function why(reason: string): string {
  if (reason === SILENT) return T('Нет соединения');
  if (/^(?:sha256|size)/.test(reason)) return T('файл повреждён при загрузке — попробуйте ещё раз');
  if (reason === 'package' || reason === 'signature') return T('это не файл Jovimar — установка отменена');
  return reason === 'older' ? T('на сервере версия старее установленной') : reason;
}

export function viaBrowser(): boolean {
  const build = available();
  if (build) openLink(build.url);
  return build !== null;
}

export function installNow(): boolean {
  const answer = native.sync('installUpdate');
  installState.waitPermission = answer === 'permission';
  if (installState.waitPermission) toast(T('Разрешите установку из Jovimar и вернитесь в приложение'), '', 5000);
  // Its file is gone, or can't be run: it is downloaded anew.
  if (answer !== 'ok' && !installState.waitPermission) installState.download = null;
  installState.onStep();
  return answer === 'ok';
}

let silence: ReturnType<typeof setTimeout> | undefined;

/** A download that stands still can be begun again. When it goes on after all, that is as good. */
function awaitMore(download: UpdateDownload): void {
  clearTimeout(silence);
  if (download.err === SILENT) download.err = null;
  silence = setTimeout(() => {
    download.err = SILENT;
    installState.onStep();
  }, SILENCE_MS);
}

export async function install(): Promise<boolean> {
  const build = available();
  if (!build || !inApp(build)) return viaBrowser();
  if (ready()) return installNow();
  if (isDownloading()) return false;
  const download: UpdateDownload = { version: build.version, done: 0, total: build.size, ready: false, err: null };
  installState.download = download;
  installState.onStep();
  awaitMore(download);
  const { status, text } = await native.call('downloadUpdate', build.url, build.sha256, build.size);
  if (installState.download === download) clearTimeout(silence);
  download.ready = status === 1;
  download.err = download.ready ? null : text || SILENT;
  installState.onStep();
  return ready() && installNow();
}

export function updateDownloadProgress(done: number, total: number): void {
  const { download } = installState;
  // What a host tells late says nothing about a download that has ended.
  if (!download || download.ready || (download.err !== null && download.err !== SILENT)) return;
  awaitMore(download);
  download.done = done;
  if (total > 0) download.total = total;
  installState.onStep();
}
