import { T } from '../../../foundation/i18n';
import { store } from '../../../foundation/store';
import { cropToSquareJpeg } from '../../people/jpeg';

const MAX_FILE_SIZE = 25 * 1024 * 1024;

/**
 * Lets the user choose a picture and returns it as a square photo in base64. Null if none was chosen. Throws an error
 * with a text for the user if the file is too large or can't be read as a picture.
 */
export async function pickPhoto(): Promise<string | null> {
  const [file] = await store.openFiles('image/*', false);
  if (!file) return null;
  if (file.bytes.length > MAX_FILE_SIZE) throw new Error(T('Фото больше 25 МБ'));
  return cropToSquareJpeg(file.bytes).catch(() => {
    throw new Error(T('Не получилось открыть фото — выберите JPG или PNG'));
  });
}
