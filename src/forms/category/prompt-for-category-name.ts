import { T } from '../../foundation/i18n';
import { findStoredCategoryName } from './rename-categories';
import { askText } from '../../foundation/ui/sheets/dialogs';

/**
 * Asks the user for a category's name. If a category has this name, also as a translation, the name by which the diary
 * stores it is returned.
 */
export async function promptForCategoryName(): Promise<string | null> {
  const name = (await askText(T('Новая категория'), T('Название')))?.trim();
  return name ? findStoredCategoryName(name) : null;
}
