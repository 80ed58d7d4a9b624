/** Shares, saves or copies the image of a purchase or sale, in a browser or in a native host. */
import { bytesToBase64 } from '../../foundation/bytes';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import {
  type Bytes,
  copyImage,
  type SaveFileResult,
  saveImage,
  saveImageAs,
} from '../../foundation/storage/file-dialogs';
import { toast } from '../../foundation/ui/toasts';

const PNG = 'image/png';

type ShareResult = SaveFileResult & { via: 'android' | 'web' | 'file' };

function createShareableFiles(fileName: string, pngBytes: Bytes): File[] | null {
  try {
    const files = [new File([pngBytes], fileName, { type: PNG })];
    return navigator.canShare({ files }) ? files : null;
  } catch {
    return null;
  }
}

/** Shares an image, or saves it where files can't be shared. */
export async function shareImage(fileName: string, pngBytes: Bytes, text = ''): Promise<ShareResult> {
  if (native.has('shareFile')) {
    const { status } = await native.call('shareFile', fileName, PNG, bytesToBase64(pngBytes), text);
    if (status < 0) throw new Error(T('Не удалось поделиться'));
    return { ok: true, via: 'android' };
  }
  const files = createShareableFiles(fileName, pngBytes);
  if (!files) return { ...(await saveImage(fileName, PNG, pngBytes)), via: 'file' };
  await navigator.share({ files, text });
  return { ok: true, via: 'web' };
}

export async function shareTradeCard(fileName: string, pngBytes: Bytes, text: string): Promise<void> {
  try {
    const { ok, via } = await shareImage(fileName, pngBytes, text);
    if (ok && via === 'file') toast(T('Карточка сохранена'), 'ok');
  } catch (error) {
    // An error with "abort" in its text means that the user has closed the share dialog, so it isn't reported.
    if (!/abort/i.test(String(error))) throw error;
  }
}

function describeSavedFile({ chosen, path, name: fileName, folder, gallery }: SaveFileResult): string {
  if (chosen) return T('Карточка сохранена: {f}', { f: path ?? fileName });
  if (folder) return T('Карточка сохранена в «Изображения» → Jovimar');
  return gallery ? T('Карточка сохранена в галерею') : T('Карточка сохранена');
}

export async function saveTradeCard(fileName: string, pngBytes: Bytes): Promise<void> {
  const result = await (native.desktop ? saveImageAs : saveImage)(fileName, PNG, pngBytes);
  if (result.ok) toast(describeSavedFile(result), 'ok');
}

export async function copyTradeCard(pngBytes: Bytes): Promise<void> {
  await copyImage(pngBytes);
  toast(T('Карточка скопирована — вставьте её в сообщение (Ctrl+V)'), 'ok');
}
