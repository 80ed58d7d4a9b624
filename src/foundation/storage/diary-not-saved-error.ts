import { T } from '../i18n';

/**
 * Thrown when the diary couldn't be written. `store.written` has already shown a message, so a `catch` needs to show
 * none.
 */
export class DiaryNotSavedError extends Error {
  constructor() {
    super(T('Не удалось сохранить портфель'));
  }
}
