/** The connection status as text, for the header, the footer and a click on the logo. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { state } from '../state';
import { isServerConnected, updateServerDot } from './network-status';
import { $, setText } from '../../foundation/ui/elements';
import { relTime, fmtDate } from '../../foundation/time/date-text';
import { fmtTime, isoAt } from '../../foundation/time/clock';

/** The status of the quotes in two parts: the connection, and the time of the last update. */
export function statusText(): [string, string] {
  const { online, lastOk } = state;
  if (online === null) return [T('Подключение…'), T('Котировки')];
  if (online) return [T('Рынок онлайн'), `${T('Котировки')} ${fmtTime(lastOk)}`];
  return [T('Нет связи'), lastOk ? T('обновлено {t}', { t: relTime(lastOk) }) : T('Котировки недоступны')];
}

/** Whether the app's server answers, as text; null when no server is configured. */
export function getConfiguredServerStatusText(): string | null {
  const answers = isServerConnected();
  if (answers === undefined) return null;
  return answers ? T('Сервер на связи') : T('Нет связи с сервером');
}

function getBackupText(): string {
  const at = engine.get()?.lastBackup;
  if (!at) return T('Резервная копия: нет');
  return T('Резервная копия: {t}', { t: `${fmtDate(isoAt(at), 'short')} ${fmtTime(at, false)}` });
}

export function updateStatus(): void {
  const { online, lastOk } = state;
  const pill = $('#status-pill');
  pill?.classList.toggle('on', online === true);
  pill?.classList.toggle('err', online === false);
  const [first, second] = statusText();
  setText($('#status-pill .st-1'), first);
  setText($('#status-pill .st-2'), second);
  updateServerDot();
  // Another device may have renamed the portfolio.
  setText($('#pf-name'), T(engine.get()?.settings.portfolioName ?? ''));
  setText($('#sync-text'), lastOk ? T('Котировки: {t}', { t: relTime(lastOk) }) : T('Котировки: ожидание'));
  setText($('#backup-text'), getBackupText());
}
