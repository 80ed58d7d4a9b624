import type { AccountConnection } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { formatNumber } from '../../../foundation/text/numbers';
import { formatRelativeTime } from '../../../foundation/time/date-text';
import { api } from '../../api';

function getLoadingText(connection: AccountConnection): string {
  return api.isWallet(connection) ? T('Загружаем историю кошелька…') : T('Загружаем историю счёта…');
}

export function formatRetiredConnectionText(connection: AccountConnection): string {
  return T('Подключение {ex} больше не поддерживается', { ex: api.exName(connection.ex) });
}

export function getAccountConnectionStatus(connection: AccountConnection): {
  cls: 'ok' | 'warn' | 'err' | 'busy';
  text: string;
} {
  if (api.retired(connection.ex)) return { cls: 'err', text: formatRetiredConnectionText(connection) };
  if (api.busyHistory()) {
    const part = api.partRead();
    return { cls: 'busy', text: getLoadingText(connection) + (part ? ` ${formatNumber(100 * part, 0)}%` : '') };
  }
  if (api.busy())
    return {
      cls: 'busy',
      text: api.isWallet(connection) ? T('Обновляем данные кошелька…') : T('Обновляем данные со счёта…'),
    };
  if (!api.keyFor(connection)) return { cls: 'warn', text: T('Ключ не подключён на этом устройстве') };
  if (connection.err === 'stopped') return { cls: 'warn', text: T('Загрузка остановлена') };
  if (connection.err && connection.err !== 'nokey')
    return {
      cls: 'err',
      text:
        T('Ошибка: {e}', { e: connection.err }) +
        (connection.errAt ? ` · ${formatRelativeTime(connection.errAt)}` : ''),
    };
  if (connection.lastOk) return { cls: 'ok', text: T('Обновлено {t}', { t: formatRelativeTime(connection.lastOk) }) };
  return { cls: 'warn', text: T('Ещё не обновлялся') };
}
