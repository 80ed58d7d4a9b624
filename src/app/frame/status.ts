/** The state of the loops in words: in the header, at the foot, on a tap on the logo. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { ui } from '../../foundation/ui';
import { util } from '../../foundation/util';
import { state } from '../state';
import { serverAnswers, updateServerDot } from './network-sign';

export function statusText(): [string, string] {
  const { online, lastOk } = state;
  if (online === null) return [T('Подключение…'), T('Котировки')];
  if (online) return [T('Рынок онлайн'), `${T('Котировки')} ${util.fmtTime(lastOk)}`];
  return [T('Нет связи'), lastOk ? T('обновлено {t}', { t: util.relTime(lastOk) }) : T('Котировки недоступны')];
}

/** Null without a server. */
export function serverText(): string | null {
  const answers = serverAnswers();
  if (answers === undefined) return null;
  return answers ? T('Сервер на связи') : T('Нет связи с сервером');
}

function backupText(): string {
  const at = engine.get()?.lastBackup;
  if (!at) return T('Резервная копия: нет');
  return T('Резервная копия: {t}', { t: `${util.fmtDate(util.isoAt(at), 'short')} ${util.fmtTime(at, false)}` });
}

export function updateStatus(): void {
  const { online, lastOk } = state;
  const pill = ui.$('#status-pill');
  pill?.classList.toggle('on', online === true);
  pill?.classList.toggle('err', online === false);
  const [first, second] = statusText();
  ui.text(ui.$('#status-pill .st-1'), first);
  ui.text(ui.$('#status-pill .st-2'), second);
  updateServerDot();
  ui.text(ui.$('#sync-text'), lastOk ? T('Котировки: {t}', { t: util.relTime(lastOk) }) : T('Котировки: ожидание'));
  ui.text(ui.$('#backup-text'), backupText());
}
