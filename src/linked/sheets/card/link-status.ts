import type { AccountLink } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { num } from '../../../foundation/text/numbers';
import { relTime } from '../../../foundation/time/date-text';
import { api } from '../../api';

function getLoadingText(accountLink: AccountLink): string {
  return api.isWallet(accountLink) ? T('Загружаем историю кошелька…') : T('Загружаем историю счёта…');
}

export function formatRetiredLinkText(accountLink: AccountLink): string {
  return T('Подключение {ex} больше не поддерживается', { ex: api.exName(accountLink.ex) });
}

export function getLinkStatus(accountLink: AccountLink): { cls: 'ok' | 'warn' | 'err' | 'busy'; text: string } {
  if (api.retired(accountLink.ex)) return { cls: 'err', text: formatRetiredLinkText(accountLink) };
  if (api.busyHistory()) {
    const part = api.partRead();
    return { cls: 'busy', text: getLoadingText(accountLink) + (part ? ` ${num(100 * part, 0)}%` : '') };
  }
  if (api.busy())
    return {
      cls: 'busy',
      text: api.isWallet(accountLink) ? T('Обновляем данные кошелька…') : T('Обновляем данные со счёта…'),
    };
  if (!api.keyFor(accountLink)) return { cls: 'warn', text: T('Ключ не подключён на этом устройстве') };
  if (accountLink.err === 'stopped') return { cls: 'warn', text: T('Загрузка остановлена') };
  if (accountLink.err && accountLink.err !== 'nokey')
    return {
      cls: 'err',
      text: T('Ошибка: {e}', { e: accountLink.err }) + (accountLink.errAt ? ` · ${relTime(accountLink.errAt)}` : ''),
    };
  if (accountLink.lastOk) return { cls: 'ok', text: T('Обновлено {t}', { t: relTime(accountLink.lastOk) }) };
  return { cls: 'warn', text: T('Ещё не обновлялся') };
}
