/** A damaged file of a portfolio is kept as it is, under a name of its own, before anything is written over it. */
import { utf8Encode } from '../bytes';
import { reasonOf } from '../helpers';
import { T } from '../i18n';
import { native } from '../native';
import { showAlert } from '../ui/sheets/dialogs';
import { toast } from '../ui/toasts';
import { writeListed } from './big';
import { readText, writeText } from './device';
import { saveFile } from './files';
import { UNREAD } from './keys';

/** Nobody can reach a host's own files, or a browser's: the person gets the text as it is. */
async function handOver(name: string, text: string): Promise<void> {
  try {
    const saved = await saveFile(`${name}.json`, 'application/json', utf8Encode(text));
    if (saved.ok) toast(T('Сохранено: {f}', { f: saved.name ?? name }), 'ok');
  } catch (error) {
    toast(reasonOf(error), 'err');
  }
}

function tell(name: string, file: string, partly: boolean): void {
  const text = partly
    ? T(
        'Часть записей в его файле повреждена и пропущена. Прежний файл сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.',
        { name },
      )
    : T(
        'Его файл повреждён и не открылся. Он сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.',
        { name },
      );
  const title = partly ? T('Портфель открылся не полностью') : T('Портфель не читается');
  void showAlert(title, text, 'OK', [{ text: T('Сохранить файл'), onClick: () => void handOver(name, file) }]);
}

/** False when there is no room for it. `partly`: the rest of it opens. */
export function putAside(text: string, partly: boolean): boolean {
  const name = UNREAD + new Date().toISOString().replace(/\W/g, '');
  const kept = native.available ? writeListed(name, text) : writeText(name, text);
  if (kept) tell(name, text, partly);
  return kept;
}

/** The file of a portfolio that is about to open without its damaged records. False also when it can't be read again. */
export function putAuxAside(name: string): boolean {
  const text = readText(name);
  return text !== null && putAside(text, true);
}
