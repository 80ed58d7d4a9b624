import { T } from '../../foundation/i18n';
import { toStoredCategoryName } from './rename-categories';
import { askText } from '../../foundation/ui/sheets/dialogs';

/** Asks for a category's name. One that the diary has, also by its translated name, is answered as the diary calls it. */
export async function promptForCategoryName(): Promise<string | null> {
  const name = (await askText(T('Новая категория'), T('Название')))?.trim();
  return name ? toStoredCategoryName(name) : null;
}
