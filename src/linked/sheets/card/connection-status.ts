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

function getUpdateTimeText({ lastOk }: AccountConnection): string {
  return lastOk ? T('Обновлено {t}', { t: formatRelativeTime(lastOk) }) : T('Ещё не обновлялся');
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
  // The time shows whether another device still reads the account.
  if (!api.keyFor(connection))
    return {
      cls: 'warn',
      text: `${T('Ключ не подключён на этом устройстве')} · ${getUpdateTimeText(connection)}`,
    };
  if (connection.err === 'stopped') return { cls: 'warn', text: T('Загрузка остановлена') };
  if (connection.err && connection.err !== 'nokey')
    return {
      cls: 'err',
      text:
        T('Ошибка: {e}', { e: connection.err }) +
        (connection.errAt ? ` · ${formatRelativeTime(connection.errAt)}` : ''),
    };
  return { cls: connection.lastOk ? 'ok' : 'warn', text: getUpdateTimeText(connection) };
}
