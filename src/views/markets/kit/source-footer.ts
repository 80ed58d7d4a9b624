/**
 * The footer of a market page. It warns if the data is old, and on the page about market capitalisation it also names
 * the data's sources.
 */
import { translateWithMarkup, T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { isOlderThan } from '../../../foundation/time/age';
import { HOUR } from '../../../foundation/time/durations';
import { formatDayAndTime, explainDataSourceError } from '../../../market/datasets/texts';
import type { SourceLink, StoredMarketDataset, MarketDatasetId } from '../../../market/datasets/types';
import { renderMarketWarning } from './page-markup';
import { renderDotSeparatedUnbreakableItems } from '../../../foundation/ui/dot-separated';
import { formatRelativeTime } from '../../../foundation/time/date-text';

/**
 * Renders the name of a source. It becomes a link only if its address begins with "http://" or "https://", because the
 * address comes from the server and could be unsafe.
 */
function renderSourceLink({ name, url }: SourceLink): MarkupPart {
  return /^https?:\/\//i.test(url) ? html`<a href="${url}" data-source="${url}">${name}</a>` : name;
}

function renderSources({ data, okAt }: StoredMarketDataset): Markup {
  const { source, histSource } = data ?? {};
  const history = source && histSource && histSource.name !== source.name && histSource;
  const sourceTexts = renderDotSeparatedUnbreakableItems([
    source && translateWithMarkup('Источник: {s}', { s: renderSourceLink(source) }),
    history && translateWithMarkup('история — {s}', { s: renderSourceLink(history) }),
    okAt && T('сервер обновил {t}', { t: formatRelativeTime(okAt) }),
  ]);
  return html`<p>${sourceTexts}</p>`;
}

/**
 * Describes the latest failure of the data's source. Returns null if there was none, or if the source has answered
 * since. If `isTolerant` is true, a failure is reported only after an hour without a successful update, because the
 * server tries again within minutes.
 */
function describeSourceFailure({ okAt, failAt, error }: StoredMarketDataset, isTolerant: boolean): string | null {
  if (!failAt || (okAt && okAt >= failAt)) return null;
  if (!isTolerant)
    return T('Источник не отвечает с {t}: {e}. Показаны последние данные.', {
      t: formatDayAndTime(failAt),
      e: explainDataSourceError(error),
    });
  if (!isOlderThan(okAt, HOUR)) return null;
  return T('Данные не обновлялись с {t} — источник не отвечает, сервер повторяет попытку.', {
    t: formatDayAndTime(okAt || failAt),
  });
}

export function renderDatasetStatusFooter(
  record: StoredMarketDataset,
  id: MarketDatasetId,
  isOffline: boolean,
): Markup | false {
  const isTolerant = id !== 'mcap';
  const failureText = describeSourceFailure(record, isTolerant);
  const lines = [
    !isTolerant && renderSources(record),
    failureText && renderMarketWarning(failureText),
    isOffline &&
      renderMarketWarning(T('Нет связи с сервером — показаны данные от {t}.', { t: formatDayAndTime(record.at) })),
    id === 'etf' && record.data?.partial && html`<p>${T('Итог дня — сумма фондов, о которых есть данные.')}</p>`,
  ].filter(Boolean);
  return lines.length > 0 && html`<div class="win"><footer class="card mk-source">${lines}</footer></div>`;
}
