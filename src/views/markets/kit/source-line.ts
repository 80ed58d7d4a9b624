/** The note at the end of a market page about the sources of its data, and why the data may be old. */
import { translateWithMarkup, T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { isOlderThan } from '../../../foundation/time/age';
import { HOUR } from '../../../foundation/time/durations';
import { when, why } from '../../../market/documents/texts';
import type { SourceLink, StoredMarketDocument, MarketDocumentId } from '../../../market/documents/types';
import { renderMarketWarning } from './pieces';
import { renderDotSeparatedList } from '../../../foundation/ui/dot-separated';
import { relTime } from '../../../foundation/time/date-text';

/** Only web addresses become links, because the address comes from the server. */
function link({ name, url }: SourceLink): MarkupPart {
  return /^https?:\/\//i.test(url) ? html`<a href="${url}" data-source="${url}">${name}</a>` : name;
}

function origin({ data, okAt }: StoredMarketDocument): Markup {
  const { source, histSource } = data ?? {};
  const history = source && histSource && histSource.name !== source.name && histSource;
  const sourceTexts = renderDotSeparatedList([
    source && translateWithMarkup('Источник: {s}', { s: link(source) }),
    history && translateWithMarkup('история — {s}', { s: link(history) }),
    okAt && T('сервер обновил {t}', { t: relTime(okAt) }),
  ]);
  return html`<p>${sourceTexts}</p>`;
}

/**
 * Describes why the data is old. With `isTolerant`, nothing is shown in the first hour, because the server tries again
 * within minutes.
 */
function failure({ okAt, failAt, error }: StoredMarketDocument, isTolerant: boolean): string | null {
  if (!failAt || (okAt && okAt >= failAt)) return null;
  if (!isTolerant)
    return T('Источник не отвечает с {t}: {e}. Показаны последние данные.', { t: when(failAt), e: why(error) });
  if (!isOlderThan(okAt, HOUR)) return null;
  return T('Данные не обновлялись с {t} — источник не отвечает, сервер повторяет попытку.', {
    t: when(okAt || failAt),
  });
}

export function srcLine(record: StoredMarketDocument, id: MarketDocumentId, isOffline: boolean): Markup | false {
  const isTolerant = id !== 'mcap';
  const failureText = failure(record, isTolerant);
  const lines = [
    !isTolerant && origin(record),
    failureText && renderMarketWarning(failureText),
    isOffline && renderMarketWarning(T('Нет связи с сервером — показаны данные от {t}.', { t: when(record.at) })),
    id === 'etf' && record.data?.partial && html`<p>${T('Итог дня — сумма фондов, о которых есть данные.')}</p>`,
  ].filter(Boolean);
  return lines.length > 0 && html`<div class="win"><footer class="card mk-source">${lines}</footer></div>`;
}
