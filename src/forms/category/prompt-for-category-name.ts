import { T } from '../../foundation/i18n';
import { findStoredCategoryName } from './rename-categories';
import { askText } from '../../foundation/ui/sheets/dialogs';

/**
 * Asks the user for a category's name. Returns null if the user enters none. If a category is already displayed under
 * this name, its stored name is returned.
 */
export async function promptForCategoryName(): Promise<string | null> {
  const name = (await askText(T('Новая категория'), T('Название')))?.trim();
  return name ? findStoredCategoryName(name) : null;
}
