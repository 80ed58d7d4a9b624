/** The state of the loops in words. */
import { T } from '../foundation/i18n';
import { ui } from '../foundation/ui';
import { util } from '../foundation/util';
import { state } from './state';

export function statusText(): [string, string] {
  const { online, lastOk } = state;
  if (online === null) return [T('Подключение…'), T('Котировки')];
  if (online) return [T('Рынок онлайн'), `${T('Котировки')} ${util.fmtTime(lastOk)}`];
  return [T('Нет связи'), lastOk ? T('обновлено {t}', { t: util.relTime(lastOk) }) : T('Котировки недоступны')];
}

/** Null without a server. */
export function serverText(): string | null {
  return null;
}

export function updateStatus(): void {
  const [first, second] = statusText();
  ui.text(ui.$('#status-pill .st-1'), first);
  ui.text(ui.$('#status-pill .st-2'), second);
}
