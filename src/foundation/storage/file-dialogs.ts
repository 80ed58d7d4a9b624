/** Saves files outside the app and opens files that the user picks. A cancelled dialog isn't an error. */
import { base64ToBytes, bytesToBase64 } from '../bytes';
import { T, appendReason } from '../i18n';
import { native } from '../native';

export type Bytes = Uint8Array<ArrayBuffer>;

export interface SaveFileResult {
  ok: boolean;
  name?: string;
  cancelled?: true;
  /** Set if the image was saved without a dialog, to a phone's gallery or to the app's folder on a computer. */
  gallery?: true;
  /** Whether the image was saved to the app's folder on a computer, and not to a phone's gallery. */
  folder?: boolean;
  /** Set only by `saveImageAs`: the path that the user has chosen. */
  path?: string;
  chosen?: true;
}

export interface PickedFile {
  name: string;
  bytes: Bytes;
}

/** Delay before the download's URL is released, because the browser may still be reading from it. */
const URL_RELEASE_DELAY_MS = 1500;
const CANCELLED: SaveFileResult = { ok: false, cancelled: true };

function createFileError(phrase: string, reason: string | null): Error {
  return new Error(appendReason(phrase, reason));
}

function download(name: string, mime: string, bytes: Bytes): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([bytes], { type: mime }));
  link.download = name;
  link.hidden = true;
  document.body.append(link);
  link.click();
  setTimeout(() => {
    URL.revokeObjectURL(link.href);
    link.remove();
  }, URL_RELEASE_DELAY_MS);
}

export async function saveFile(name: string, mime: string, bytes: Bytes): Promise<SaveFileResult> {
  if (!native.available) {
    download(name, mime, bytes);
    return { ok: true, name };
  }
  const { status, text } = await native.call('saveDocument', name, mime, bytesToBase64(bytes));
  if (status === 1) return { ok: true, name: text || name };
  if (status === 0) return CANCELLED;
  throw createFileError(T('Не удалось сохранить файл'), text);
}

export async function saveImage(name: string, mime: string, bytes: Bytes): Promise<SaveFileResult> {
  if (!native.has('saveImage')) return saveFile(name, mime, bytes);
  const { status, text } = await native.call('saveImage', name, mime, bytesToBase64(bytes));
  if (status === 1) return { ok: true, name: text || name, gallery: true, folder: native.desktop };
  // The status -2 means that the phone's system is too old or the user has refused the permission. The file dialog
  // still works then.
  if (status === -2) return saveFile(name, mime, bytes);
  throw createFileError(T('Не удалось сохранить в галерею'), text);
}

export async function saveImageAs(name: string, mime: string, bytes: Bytes): Promise<SaveFileResult> {
  if (!native.has('saveImageAs')) return saveImage(name, mime, bytes);
  const { status, text } = await native.call('saveImageAs', name, mime, bytesToBase64(bytes));
  if (status === 0) return CANCELLED;
  if (status !== 1) throw createFileError(T('Не удалось сохранить'), text);
  const path = text || name;
  return {
    ok: true,
    path,
    name: path.slice(Math.max(path.lastIndexOf('\\'), path.lastIndexOf('/')) + 1),
    chosen: true,
  };
}

function canClipboardStoreImages(): boolean {
  return typeof ClipboardItem === 'function' && typeof globalThis.navigator?.clipboard?.write === 'function';
}

export function canCopyImage(): boolean {
  return native.available ? native.has('copyImage') : canClipboardStoreImages();
}

export async function copyImage(bytes: Bytes): Promise<true> {
  const phrase = T('Не удалось скопировать картинку');
  if (native.has('copyImage')) {
    const { status, text } = await native.call('copyImage', bytesToBase64(bytes));
    if (status === 1) return true;
    throw createFileError(phrase, text);
  }
  if (!canClipboardStoreImages()) throw new Error(phrase);
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': new Blob([bytes], { type: 'image/png' }) })]);
  return true;
}

async function pickInBrowser(accept: string, isMultiple: boolean): Promise<PickedFile[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  input.multiple = isMultiple;
  input.hidden = true;
  document.body.append(input);
  try {
    await new Promise<void>((picked) => {
      input.addEventListener('change', () => picked());
      input.addEventListener('cancel', () => picked());
      input.click();
    });
    return await Promise.all(
      [...(input.files ?? [])].map(async (file) => ({
        name: file.name,
        bytes: new Uint8Array(await file.arrayBuffer()),
      })),
    );
  } finally {
    input.remove();
  }
}

/**
 * Parses the native host's list of picked files. The user gets a general message, since a parse error wouldn't help.
 */
function parsePickedFiles(text: string): PickedFile[] {
  try {
    const files = JSON.parse(text) as { name: unknown; data: string }[];
    return files.map(({ name, data }) => ({ name: String(name ?? ''), bytes: base64ToBytes(data) }));
  } catch (cause) {
    throw new Error(T('Не удалось открыть файл'), { cause });
  }
}

export async function openFiles(accept = '', isMultiple = true): Promise<PickedFile[]> {
  if (!native.available) return pickInBrowser(accept, isMultiple);
  const filter = native.desktop ? [accept] : [];
  const { status, text } = await native.call('openDocuments', isMultiple, ...filter);
  if (status === 0) return [];
  if (status < 0) throw createFileError(T('Не удалось открыть файл'), text);
  return parsePickedFiles(text || '[]');
}
