import { T } from '../i18n';

/** The diary couldn't be written. `store.written` has told the person: whoever catches this says nothing more. */
export class DiaryNotSavedError extends Error {
  constructor() {
    super(T('Не удалось сохранить портфель'));
  }
}
