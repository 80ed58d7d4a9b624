/** Tells the user that a damaged portfolio file was saved under another name. */
import { utf8Encode } from '../bytes';
import { getErrorMessage } from '../helpers';
import { T } from '../i18n';
import { showMessageDialog } from '../ui/sheets/dialogs';
import { toast } from '../ui/toasts';
import { saveFile } from './file-dialogs';

/** Offers the damaged file as a download, because the user can't reach the app's own storage. */
async function saveFileForUser(name: string, text: string): Promise<void> {
  try {
    const saved = await saveFile(`${name}.json`, 'application/json', utf8Encode(text));
    if (saved.ok) toast(T('Сохранено: {f}', { f: saved.name ?? name }), 'ok');
  } catch (error) {
    toast(getErrorMessage(error), 'err');
  }
}

/**
 * Tells the user under which name the damaged file was kept, and offers to download it. `isPartlyReadable` means that
 * the portfolio has opened without its damaged records.
 */
export function showDamagedFileMessage(backupFileName: string, fileText: string, isPartlyReadable: boolean): void {
  const text = isPartlyReadable
    ? T(
        'Часть записей в его файле повреждена и пропущена. Прежний файл сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.',
        { name: backupFileName },
      )
    : T(
        'Его файл повреждён и не открылся. Он сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.',
        { name: backupFileName },
      );
  const title = isPartlyReadable ? T('Портфель открылся не полностью') : T('Портфель не читается');
  void showMessageDialog(title, text, 'OK', [
    { text: T('Сохранить файл'), onClick: () => void saveFileForUser(backupFileName, fileText) },
  ]);
}
