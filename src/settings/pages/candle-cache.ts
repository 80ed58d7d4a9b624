/** The card about candles stored on the device: the cache of hourly prices and the archive. */
import { renderSettingCard, renderSettingRow } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { candles } from '../../market/candles';
import { series } from '../../market/series';
import { redrawSettingsPage } from '../frame/page';
import { joinWithMiddleDots } from '../texts';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';
import { toast } from '../../foundation/ui/toasts';
import { getErrorMessage } from '../../foundation/helpers';
import { formatRelativeTime } from '../../foundation/time/date-text';
import { formatNumber } from '../../foundation/text/numbers';

/**
 * Chooses one of three texts in order of precedence: the progress of a running download, a
 * description of what will be loaded if the archive is empty, or the statistics of the stored
 * candles.
 */
function describeCandleArchive(): string {
  const { progress } = candles;
  // The divisor is at least 1, so a total of 0 gives 0% for nothing done instead of NaN. With 30
  // of 120 done the text says 25%.
  if (progress)
    return T('Загрузка истории: {p}%', { p: Math.round((progress.done / Math.max(1, progress.total)) * 100) });
  const stats = candles.stats();
  if (stats.candles === 0) return T('1м за 7 дней, 1ч за год, 1Д за 5 лет — загружается при запуске');
  // Bytes are divided by 2 ** 20, so 5,242,880 bytes are shown as 5 MB. A missing time is shown as
  // a dash.
  const kept = T('{a} инстр. · {n} свечей · ~{mb} МБ · {t}', {
    a: stats.instruments,
    n: formatNumber(stats.candles, 0),
    mb: formatNumber(stats.bytes / 2 ** 20, 1),
    t: stats.ts ? formatRelativeTime(stats.ts) : '—',
  });
  // An error from saving takes the place of the download errors, so at most one of them follows
  // the statistics.
  return joinWithMiddleDots(kept, stats.saveErr || (stats.err && T('ошибки: {e}', { e: stats.err })));
}

/**
 * The `data-s` values of the three buttons are the keys of candleCacheActions and have to change
 * together with them.
 */
export function renderStoredCandlesCard(): Markup {
  const clear = T('Очистить архив');
  return renderSettingCard({ title: T('Свечи на устройстве') }, [
    renderSettingRow(
      { key: 'cache', title: T('Кэш свечей'), note: T('Часовые котировки для графиков хранятся на устройстве') },
      html`<button type="button" class="btn sm" data-s="mktcache">${icon('refresh')}${T('Обновить')}</button>`,
    ),
    renderSettingRow(
      {
        key: 'arch',
        title: T('Архив свечей активов'),
        note: html`<span id="arch-st">${renderDotSeparatedText([describeCandleArchive()])}</span>`,
      },
      html`<button type="button" class="btn sm" data-s="archsync">${T('Обновить')}</button>
        <button type="button" class="icon-btn sm" data-s="archclear" aria-label="${clear}" title="${clear}">${icon('trash')}</button>`,
    ),
  ]);
}

function showError(error: unknown): void {
  toast(getErrorMessage(error), 'err');
}

/**
 * Clears the cache before requesting the prices; in the reverse order, the clearing could discard
 * what was just loaded. The final toast reports either completion or the error.
 */
function reloadHourly(): void {
  series.clearCache();
  toast(T('Загрузка котировок…'));
  series.ensureHourly().then(() => toast(T('Готово'), 'ok'), showError);
}

/**
 * Shows whether the candle archive was updated. Errors are read from the archive's statistics, because the
 * synchronisation reports success even if all downloads have failed.
 */
function showSyncResult(): void {
  // The order matters if both are set: a failure to save is reported first, with its own text, and
  // the download errors are then not mentioned.
  const { err, saveErr } = candles.stats();
  if (saveErr) toast(saveErr, 'err');
  else if (err) toast(T('Архив обновлён не полностью — ошибки: {e}', { e: err }), 'err', 5000);
  else toast(T('Архив обновлён'), 'ok');
}

/**
 * Redraws the page after success and failure alike, so that the card shows the archive's new
 * statistics in both cases.
 */
function syncArchive(): void {
  toast(T('Обновляю архив свечей…'));
  candles.sync({ force: true }).then(showSyncResult, showError).finally(redrawSettingsPage);
}

/**
 * Redraws twice: at once, so that the card reflects the cleared archive, and again when the new
 * download has finished or failed. Unlike syncArchive, it shows no toast about the outcome and
 * doesn't pass `force`.
 */
function clearArchive(): void {
  candles.clear();
  redrawSettingsPage();
  toast(T('Архив очищен — загружаю заново'));
  candles.sync().then(redrawSettingsPage, redrawSettingsPage);
}

export const candleCacheActions = { mktcache: reloadHourly, archsync: syncArchive, archclear: clearArchive };
