/** A damaged file of a portfolio is kept as it is, under a name of its own, before anything is written over it. */
import { T } from '../i18n';
import { native } from '../native';
import { showAlert } from '../ui/sheets/dialogs';
import { writeListed } from './big';
import { readText, writeText } from './device';
import { UNREAD } from './keys';

function tell(name: string, partly: boolean): void {
  const text = partly
    ? T(
        'Часть записей в его файле повреждена и пропущена. Прежний файл сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.',
        { name },
      )
    : T(
        'Его файл повреждён и не открылся. Он сохранён отдельно под именем «{name}», из него ничего не удалено. Если есть резервная копия, восстановите портфель из неё.',
        { name },
      );
  void showAlert(partly ? T('Портфель открылся не полностью') : T('Портфель не читается'), text);
}

/** False when there is no room for it. `partly`: the rest of it opens. */
export function putAside(text: string, partly: boolean): boolean {
  const name = UNREAD + new Date().toISOString().replace(/\W/g, '');
  const kept = native.available ? writeListed(name, text) : writeText(name, text);
  if (kept) tell(name, partly);
  return kept;
}

/** The file of a portfolio that is about to open without its damaged records. */
export function putAuxAside(name: string): boolean {
  const text = readText(name);
  return text === null || putAside(text, true);
}
