/**
 * Downloads a new version and starts its installer through the native host. If the host can't do this, or in a browser,
 * opens the download link instead.
 */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { openLink } from '../../foundation/network/open-link';
import { getAvailableUpdate, canInstallInApp } from './check-for-update';
import { toast } from '../../foundation/ui/toasts';

/** A download that receives no data for this long counts as failed. */
const DOWNLOAD_TIMEOUT_MS = 60_000;
/** The reason for a failure when no data arrives in time, or when the native host gives no reason. */
const NO_RESPONSE = 'silent';

export interface UpdateDownload {
  version: string;
  /** The downloaded size in bytes. */
  done: number;
  /** The size of the whole file in bytes, or 0 if unknown. */
  total: number;
  ready: boolean;
  /** The reason for a failure, as the native host reports it, or `NO_RESPONSE`. Null while there is no failure. */
  err: string | null;
}

export const installState = {
  download: null as UpdateDownload | null,
  /**
   * Whether the system still has to ask the user for the permission to install. The installer starts when the user
   * returns to the app.
   */
  waitPermission: false,
  /**
   * Called when the state of the download or the installation has changed, also after a failure. The update's sheet
   * sets it while it is open.
   */
  onProgress: (): void => {},
};

export function isUpdateDownloading(): boolean {
  const { download } = installState;
  return download !== null && !download.ready && download.err === null;
}

/** Whether the latest available version is downloaded. A download of an earlier version doesn't count. */
export function isUpdateDownloaded(): boolean {
  const { download } = installState;
  return download !== null && download.ready && download.version === getAvailableUpdate()?.version;
}

/**
 * Whether the downloaded file was rejected, for example because its checksum is wrong. The app then doesn't offer to
 * download the file with the browser.
 */
export function isInvalidFileError(reason: string): boolean {
  return /^(?:sha256|size|package$|signature$|older$)/.test(reason);
}

/** Returns a text that tells the user why the download of an update failed. An unknown reason is returned as it is. */
export function describeDownloadError(reason: string): string {
  if (reason === NO_RESPONSE) return T('Нет соединения');
  if (/^(?:sha256|size)/.test(reason)) return T('файл повреждён при загрузке — попробуйте ещё раз');
  if (reason === 'package' || reason === 'signature') return T('это не файл Jovimar — установка отменена');
  return reason === 'older' ? T('на сервере версия старее установленной') : reason;
}

export function downloadUpdateInBrowser(): boolean {
  const build = getAvailableUpdate();
  if (build) openLink(build.url);
  return build !== null;
}

/**
 * Starts the installer of the downloaded update. Returns false if it didn't start: then either the user must first
 * permit the installation, or the update must be downloaded again.
 */
export function startInstaller(): boolean {
  const result = native.sync('installUpdate');
  installState.waitPermission = result === 'permission';
  if (installState.waitPermission) toast(T('Разрешите установку из Jovimar и вернитесь в приложение'), '', 5000);
  // Any other result means that the file is missing or can't be run, so it has to be downloaded again.
  if (result !== 'ok' && !installState.waitPermission) installState.download = null;
  installState.onProgress();
  return result === 'ok';
}

let timeout: ReturnType<typeof setTimeout> | undefined;

/**
 * Marks the download as failed if no more data arrives in time, so that the user can restart it. If data arrives later,
 * the download continues.
 */
function restartTimeout(download: UpdateDownload): void {
  clearTimeout(timeout);
  if (download.err === NO_RESPONSE) download.err = null;
  timeout = setTimeout(() => {
    download.err = NO_RESPONSE;
    installState.onProgress();
  }, DOWNLOAD_TIMEOUT_MS);
}

export async function installUpdate(): Promise<boolean> {
  const build = getAvailableUpdate();
  if (!build || !canInstallInApp(build)) return downloadUpdateInBrowser();
  if (isUpdateDownloaded()) return startInstaller();
  if (isUpdateDownloading()) return false;
  const download: UpdateDownload = { version: build.version, done: 0, total: build.size, ready: false, err: null };
  installState.download = download;
  installState.onProgress();
  restartTimeout(download);
  const { status, text } = await native.call('downloadUpdate', build.url, build.sha256, build.size);
  if (installState.download === download) clearTimeout(timeout);
  download.ready = status === 1;
  download.err = download.ready ? null : text || NO_RESPONSE;
  installState.onProgress();
  return isUpdateDownloaded() && startInstaller();
}

export function handleDownloadProgress(downloadedBytes: number, totalBytes: number): void {
  const { download } = installState;
  // A late message about a download that has ended is ignored.
  if (!download || download.ready || (download.err !== null && download.err !== NO_RESPONSE)) return;
  restartTimeout(download);
  download.done = downloadedBytes;
  if (totalBytes > 0) download.total = totalBytes;
  installState.onProgress();
}
