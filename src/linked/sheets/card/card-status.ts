import type { AccountLink } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { num } from '../../../foundation/text/numbers';
import { relTime } from '../../../foundation/time/date-text';
import { api } from '../../api';

function loadingHistory(of: AccountLink): string {
  return api.isWallet(of) ? T('Загружаем историю кошелька…') : T('Загружаем историю счёта…');
}

export function formatRetiredLinkText(of: AccountLink): string {
  return T('Подключение {ex} больше не поддерживается', { ex: api.exName(of.ex) });
}

export function stateOf(of: AccountLink): { cls: 'ok' | 'warn' | 'err' | 'busy'; text: string } {
  if (api.retired(of.ex)) return { cls: 'err', text: formatRetiredLinkText(of) };
  if (api.busyHistory()) {
    const part = api.partRead();
    return { cls: 'busy', text: loadingHistory(of) + (part ? ` ${num(100 * part, 0)}%` : '') };
  }
  if (api.busy())
    return { cls: 'busy', text: api.isWallet(of) ? T('Обновляем данные кошелька…') : T('Обновляем данные со счёта…') };
  if (!api.keyFor(of)) return { cls: 'warn', text: T('Ключ не подключён на этом устройстве') };
  if (of.err === 'stopped') return { cls: 'warn', text: T('Загрузка остановлена') };
  if (of.err && of.err !== 'nokey')
    return { cls: 'err', text: T('Ошибка: {e}', { e: of.err }) + (of.errAt ? ` · ${relTime(of.errAt)}` : '') };
  if (of.lastOk) return { cls: 'ok', text: T('Обновлено {t}', { t: relTime(of.lastOk) }) };
  return { cls: 'warn', text: T('Ещё не обновлялся') };
}
