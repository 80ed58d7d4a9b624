/** Adds pictures and videos from the device to an article. */
import { getServerErrorText } from '../../../account/client/error-text';
import type { ServerError } from '../../../account/server-error';
import { T } from '../../../foundation/i18n';
import { openFiles } from '../../../foundation/storage/file-dialogs';
import { createAttachmentSnippet } from '../../markdown/snippets';
import { convertToFittingJpeg } from '../../people/jpeg';
import type { LibraryAttachment } from '../../rules/articles';
import { MAX_VIDEO_BYTES } from '../../rules/limits';
import { uploadArticlePicture } from '../client';
import { isVideo, uploadArticleVideo } from '../upload-video';
import type { ArticleEditorModel } from './article-editor-model';
import { setLoadingOverlay, withLoadingOverlay } from '../../../foundation/ui/loading-overlay';

const MAX_PHOTO_BYTES = 25 * 1024 * 1024;

function throwUnreadablePhoto(): never {
  throw new Error(T('Не получилось открыть фото — выберите JPG или PNG'));
}

export function getUploadErrorText(error: ServerError): string {
  return error.status ? getServerErrorText(error) : error.message;
}

/**
 * Lets the user choose pictures, uploads them and inserts them into the article's text. With `isCover`, one picture
 * becomes the article's cover instead. Returns the text of the success message, or null if the user chose nothing or
 * has left the page.
 */
export async function uploadPicturesAndGetSuccessText(
  model: ArticleEditorModel,
  isOnScreen: () => boolean,
  isCover = false,
): Promise<string | null> {
  const files = (await openFiles('image/*', !isCover)).filter(({ bytes }) => bytes.length > 0);
  if (files.length === 0 || !isOnScreen()) return null;
  if (files.some(({ bytes }) => bytes.length > MAX_PHOTO_BYTES)) throw new Error(T('Фото больше 25 МБ'));
  const id = await model.ensureSaved();
  const uploaded: LibraryAttachment[] = [];
  await withLoadingOverlay(async () => {
    for (const { bytes } of files) {
      if (files.length > 1) setLoadingOverlay(true, T('Фото {n} из {m}…', { n: uploaded.length + 1, m: files.length }));
      const attachment = await uploadArticlePicture(id, await convertToFittingJpeg(bytes).catch(throwUnreadablePhoto));
      model.addAttachment(attachment);
      uploaded.push(attachment);
    }
  });
  if (isCover) {
    model.article.cover = uploaded[0]?.url ?? null;
    return T('Обложка выбрана — сохраните статью');
  }
  for (const attachment of uploaded) model.insertAtCaret(createAttachmentSnippet(attachment));
  return T('Фото добавлено: {n}', { n: uploaded.length });
}

function showProgress(sent: number, total: number): void {
  setLoadingOverlay(true, T('Видео: {p}%', { p: Math.floor((sent * 100) / total) }));
}

/**
 * Lets the user choose a video, uploads it and inserts it into the article's text. Returns the text of the success
 * message, or null if the user chose nothing or has left the page.
 */
export async function uploadVideoAndGetSuccessText(
  model: ArticleEditorModel,
  isOnScreen: () => boolean,
): Promise<string | null> {
  const [file] = await openFiles('video/*', false);
  if (!file || !isOnScreen()) return null;
  if (!isVideo(file.bytes)) throw new Error(T('Выберите видео MP4, MOV или WebM'));
  if (file.bytes.length > MAX_VIDEO_BYTES) throw new Error(T('Видео больше 100 МБ'));
  const id = await model.ensureSaved();
  const sent = await withLoadingOverlay(() => {
    showProgress(0, file.bytes.length);
    return uploadArticleVideo(id, file.bytes, null, showProgress);
  });
  const attachment = { ...sent, kind: 'video' as const };
  model.addAttachment(attachment);
  model.insertAtCaret(createAttachmentSnippet(attachment));
  return T('Видео добавлено');
}
