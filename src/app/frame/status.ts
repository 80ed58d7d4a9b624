/** The connection status as text, for the header, the footer and a click on the logo. */
import { engine } from '../../diary/engine';
import { getDeviceSettings } from '../../foundation/device-settings';
import { T } from '../../foundation/i18n';
import { state } from '../state';
import { isServerConnected, updateServerIndicators } from './network-status';
import { $, setText } from '../../foundation/ui/elements';
import { formatRelativeTime, formatDate } from '../../foundation/time/date-text';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';

/** The status of the quotes in two parts: the connection, and the time of the last update. */
export function getQuoteStatusTexts(): [string, string] {
  const { online, lastOk } = state;
  if (online === null) return [T('Подключение…'), T('Котировки')];
  if (online) return [T('Рынок онлайн'), `${T('Котировки')} ${formatTime(lastOk)}`];
  return [T('Нет связи'), lastOk ? T('обновлено {t}', { t: formatRelativeTime(lastOk) }) : T('Котировки недоступны')];
}

/** Whether the app's server answers, as text; null when no server is configured. */
export function getConfiguredServerStatusText(): string | null {
  const answers = isServerConnected();
  if (answers === undefined) return null;
  return answers ? T('Сервер на связи') : T('Нет связи с сервером');
}

function getBackupText(): string {
  const doc = engine.get();
  const at = doc && getDeviceSettings(doc).lastBackup;
  if (!at) return T('Резервная копия: нет');
  return T('Резервная копия: {t}', { t: `${formatDate(getDayOfMoment(at), 'short')} ${formatTime(at, false)}` });
}

export function updateQuoteStatus(): void {
  const { online, lastOk } = state;
  const pill = $('#status-pill');
  pill?.classList.toggle('on', online === true);
  pill?.classList.toggle('err', online === false);
  const [first, second] = getQuoteStatusTexts();
  setText($('#status-pill .st-1'), first);
  setText($('#status-pill .st-2'), second);
  updateServerIndicators();
  // Another device may have renamed the portfolio.
  setText($('#pf-name'), T(engine.get()?.settings.portfolioName ?? ''));
  setText($('#sync-text'), lastOk ? T('Котировки: {t}', { t: formatRelativeTime(lastOk) }) : T('Котировки: ожидание'));
  setText($('#backup-text'), getBackupText());
}
